import type { ReactNode } from 'react';
import './SettingsRow.css';

interface SettingsRowProps {
  title: string;
  help?: string;
  /** The tooltip of the text. */
  tip?: string;
  /** The control at the end of the row. */
  children?: ReactNode;
  /** The control needs the whole width, so it is below the text. */
  tall?: boolean;
}

export const SettingsRow = ({ title, help, tip, children, tall }: SettingsRowProps) => (
  <div className={tall ? 'setting setting-tall' : 'setting'}>
    <div title={tip}>
      <b>{title}</b>
      {help && <p>{help}</p>}
    </div>
    {children}
  </div>
);

/** A sentence in a card, for example in place of an empty list. */
export const SettingsNote = ({ children }: { children: ReactNode }) => (
  <p className="setting-note">{children}</p>
);

interface SettingsGroupProps {
  title?: string;
  help?: string;
  children: ReactNode;
}

/** A card with rows that belong together. */
export const SettingsGroup = ({ title, help, children }: SettingsGroupProps) => (
  <section className="settings-group">
    {title && <h2>{title}</h2>}
    {help && <p>{help}</p>}
    <div className="card">{children}</div>
  </section>
);

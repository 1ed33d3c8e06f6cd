import type { ReactNode } from 'react';

export const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="gallery-section">
    <h2 className="title">{title}</h2>
    {children}
  </section>
);

/** One line of examples with what to know about them. */
export const Show = ({ about, children }: { about: string; children: ReactNode }) => (
  <>
    <p className="gallery-about">{about}</p>
    <div className="gallery-set">{children}</div>
  </>
);

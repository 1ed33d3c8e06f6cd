import { type ComponentProps, type CSSProperties, type ReactNode, use } from 'react';
import { classes } from './classes';
import { RowStop } from './rowStop';

export interface RowParts {
  /** An icon, a file picture, a dot or an avatar. */
  lead?: ReactNode;
  title: ReactNode;
  /** A second line under the title. */
  second?: ReactNode;
  note?: ReactNode;
  /** Counts, ages, letters. */
  end?: ReactNode;
}

type RowProps = Omit<ComponentProps<'button'>, 'title'> &
  RowParts & {
    /** Row tools: they appear under the pointer or the focus. */
    tools?: ReactNode;
    /** The whole text, when the row may cut it. */
    tip?: string;
    current?: boolean;
    expanded?: boolean;
    depth?: number;
    /** Something that is dragged may fall here. */
    dropping?: boolean;
    tone?: 'danger';
  };

export const rowLook = (
  { second, depth }: { second?: ReactNode; depth?: number },
  className?: string,
  style?: CSSProperties,
) => ({
  className: classes('row', Boolean(second) && 'row-two', className),
  style: depth ? ({ ...style, '--depth': depth } as CSSProperties) : style,
});

/** A count of 0 is worth showing, a missing one is not. */
const isShown = (part: ReactNode) =>
  part !== undefined && part !== null && part !== false && part !== '';

export const RowTail = ({ note, tools, end }: Record<'note' | 'tools' | 'end', ReactNode>) => (
  <>
    {isShown(note) && <span className="row-note">{note}</span>}
    {isShown(tools) && <span className="row-tools">{tools}</span>}
    {isShown(end) && <span className="row-end">{end}</span>}
  </>
);

/** Lead, title, note and end: the same in trees, lists, menus, pickers and rails. */
export function Row({
  lead,
  title,
  second,
  note,
  end,
  tools,
  tip,
  current,
  expanded,
  depth,
  dropping,
  tone,
  className,
  style,
  onClick,
  disabled,
  ...rest
}: RowProps) {
  const tabIndex = use(RowStop);
  const isButton = Boolean(onClick || rest['aria-haspopup']);
  const text = (
    <>
      {title}
      {second && <small>{second}</small>}
    </>
  );
  const look = {
    ...rowLook({ second, depth }, className, style),
    title: tip,
    'data-drop': dropping || undefined,
    'data-tone': tone,
  };
  const state = {
    'aria-current': current || undefined,
    'aria-expanded': expanded,
    tabIndex,
    disabled,
    onClick,
  };
  const tail = <RowTail {...{ note, tools, end }} />;

  // With tools the row is a box whose title is the button; without them it is the button itself.
  if (isButton && !tools)
    return (
      <button type="button" {...state} {...rest} {...look}>
        {lead}
        <span className="row-title">{text}</span>
        {tail}
      </button>
    );
  return (
    <div {...(rest as ComponentProps<'div'>)} {...look}>
      {lead}
      {isButton ? (
        <button type="button" className="row-title" {...state}>
          {text}
        </button>
      ) : (
        <span className="row-title" aria-current={current || undefined}>
          {text}
        </span>
      )}
      {tail}
    </div>
  );
}

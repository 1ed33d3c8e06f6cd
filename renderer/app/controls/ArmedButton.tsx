import { type CSSProperties, useEffect, useState } from 'react';
import { Button, type ButtonProps } from './Button';
import { classes } from './classes';
import { Tooltip } from './Tooltip';

type ArmedButtonProps = Omit<ButtonProps, 'onClick'> & {
  /** The words of the second press: "Stop 2? Click again". */
  question: string;
  onConfirm: () => void;
  /** The name of a button that is only an icon until it is armed. */
  label?: string;
  /** Lines of its tooltip: why there is a question. */
  detail?: readonly string[];
};

const ARMED_SECONDS = 4;

/** A destructive act without a question of its own: the first press arms the button, the second acts. */
export function ArmedButton({
  question,
  onConfirm,
  label,
  detail,
  className,
  children,
  ...rest
}: ArmedButtonProps) {
  const [isArmed, setArmed] = useState(false);

  useEffect(() => {
    if (!isArmed) return;
    const timer = setTimeout(() => setArmed(false), ARMED_SECONDS * 1000);
    return () => clearTimeout(timer);
  }, [isArmed]);

  const isIcon = label !== undefined && !isArmed;
  const button = (
    <Button
      kind={isIcon ? 'quiet' : 'danger'}
      {...rest}
      className={classes(isIcon && 'button-icon', className)}
      aria-label={isIcon ? label : undefined}
      data-armed={isArmed || undefined}
      style={{ ...rest.style, '--arm': `${ARMED_SECONDS}s` } as CSSProperties}
      onBlur={() => setArmed(false)}
      onClick={(event) => {
        // The second half of a double click is no answer: nobody has read the question yet.
        if (isArmed && event.detail > 1) return;
        setArmed(!isArmed);
        if (isArmed) onConfirm();
      }}
    >
      {isArmed ? question : children}
    </Button>
  );
  return label === undefined ? button : <Tooltip {...{ label, detail }}>{button}</Tooltip>;
}

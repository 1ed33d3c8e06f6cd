import { type CSSProperties, useEffect, useState } from 'react';
import { Button, type ButtonProps } from './Button';

type ArmedButtonProps = Omit<ButtonProps, 'onClick'> & {
  /** The words of the second press: "Stop 2? Click again". */
  question: string;
  onConfirm: () => void;
};

const ARMED_SECONDS = 4;

/** A destructive act without a question of its own: the first press arms the button, the second acts. */
export function ArmedButton({ question, onConfirm, children, ...rest }: ArmedButtonProps) {
  const [isArmed, setArmed] = useState(false);

  useEffect(() => {
    if (!isArmed) return;
    const timer = setTimeout(() => setArmed(false), ARMED_SECONDS * 1000);
    return () => clearTimeout(timer);
  }, [isArmed]);

  return (
    <Button
      kind="danger"
      {...rest}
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
}

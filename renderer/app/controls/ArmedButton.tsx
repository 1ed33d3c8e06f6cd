import { Button, type ButtonProps } from './Button';
import { classes } from './classes';
import { Tooltip } from './Tooltip';
import { useArmed } from './useArmed';

type ArmedButtonProps = Omit<ButtonProps, 'onClick'> & {
  /** The words of the second press: "Stop 2? Click again". */
  question: string;
  onConfirm: () => void;
  /** The name of a button that is only an icon until it is armed. */
  label?: string;
  /** Lines of its tooltip: why there is a question. */
  detail?: readonly string[];
};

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
  const { isArmed, setArmed, look } = useArmed();
  const isIcon = label !== undefined && !isArmed;
  const button = (
    <Button
      kind={isIcon ? 'quiet' : 'danger'}
      {...rest}
      className={classes(isIcon && 'button-icon', className)}
      aria-label={isIcon ? label : undefined}
      {...look}
      style={{ ...rest.style, ...look.style }}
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

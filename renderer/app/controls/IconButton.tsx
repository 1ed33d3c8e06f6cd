import { Button, type ButtonProps } from './Button';
import { classes } from './classes';
import type { IconKind } from './Icon';
import { Tooltip } from './Tooltip';

type IconButtonProps = Omit<ButtonProps, 'children'> & {
  icon: IconKind;
  /** The name, which is also the tooltip. */
  label: string;
  /** The tooltip, where it says more or less than the name must. */
  tip?: string;
  /** The shortcut, in the signs of macOS: "⇧⌘B". */
  keys?: string;
  detail?: readonly string[];
  /** For a button that stays down. */
  pressed?: boolean;
};

export function IconButton({
  icon,
  label,
  tip = label,
  keys,
  detail,
  pressed,
  className,
  ...rest
}: IconButtonProps) {
  return (
    <Tooltip label={rest.unavailable || tip} keys={keys} detail={detail}>
      <Button
        kind="quiet"
        {...rest}
        title={undefined}
        className={classes('button-icon', className)}
        aria-label={label}
        aria-pressed={pressed}
        icon={icon}
      />
    </Tooltip>
  );
}

import { Button, type ButtonProps } from '../../app/controls/Button';
import { classes } from '../../app/controls/classes';
import { Tooltip } from '../../app/controls/Tooltip';

type ComposerChipProps = ButtonProps & {
  tip: string;
  /** Something about it differs from the usual. */
  marked?: boolean;
  /** Only the icon is visible until the chip is open. */
  bare?: boolean;
};

/** A button of the composer that shows a choice and opens its menu. */
export const ComposerChip = ({
  tip,
  marked,
  bare,
  className,
  children,
  ...rest
}: ComposerChipProps) => (
  <Tooltip label={rest.unavailable || tip}>
    <Button
      kind="quiet"
      small
      {...rest}
      title={undefined}
      className={classes('composer-chip', bare && 'composer-chip-bare', className)}
    >
      <span className="cut">{children}</span>
      {marked && <i className="composer-mark" aria-hidden="true" />}
    </Button>
  </Tooltip>
);

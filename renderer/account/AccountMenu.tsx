/*
 * Shows the signed-in user as a button that opens a menu. The user and the sign-out come from the
 * auth context, the update and the computer from hooks of their own. The button is handed to the
 * menu as its trigger, and the entries are put together anew on each render, so an open menu
 * follows the update. Entries that do not apply become a falsy value in the list.
 */
import type { UpdateStatus } from '@brenvik/shared-types';
import type { ComponentProps } from 'react';
import { bridge } from '../app/bridge';
import { Avatar } from '../app/controls/Avatar';
import { Button } from '../app/controls/Button';
import { Dot } from '../app/controls/Dot';
import { Icon } from '../app/controls/Icon';
import { Menu } from '../app/controls/Menu';
import { Row } from '../app/controls/Row';
import { Tooltip } from '../app/controls/Tooltip';
import { isUpdatePending, updateStatusLabel, useUpdateStatus } from '../app/updateStatus';
import { useWebConnection, webConnectionControl } from '../app/webConnection';
import { openSettings } from '../app/windowEvents';
import { useAuthContext } from './AuthProvider';
import './AccountMenu.css';

/** Starts the next step of an update. The updater reports the result as its status. */
function goOnWithUpdate({ status }: UpdateStatus): void {
  // Where the bridge has no updater, the optional chain ends early and nothing happens. A status
  // without a step to start, such as a download at 40%, leads to the settings instead.
  if (status === 'downloaded') bridge.update?.install?.().catch(() => undefined);
  else if (status === 'available') bridge.update?.download?.().catch(() => undefined);
  else openSettings('about');
}

interface AccountMenuProps {
  /** Only the avatar, or a row with the name. */
  variant?: 'avatar' | 'full';
  /** The side on which there is room for the menu. */
  placement?: 'down' | 'up';
}

/** The signed-in user, with a menu for the settings and the sign-out. */
export function AccountMenu({ variant = 'avatar', placement = 'down' }: AccountMenuProps) {
  const { user, logout } = useAuthContext();
  const update = useUpdateStatus();
  const computer = useWebConnection()?.computer;
  // This return has to stay below the hooks: React needs the same hooks in the same order on every
  // render, also after a sign-out.
  if (!user) return null;
  const hasUpdate = isUpdatePending(update);

  return (
    <Menu
      side={placement === 'up' ? 'top' : 'bottom'}
      align={variant === 'full' ? 'start' : 'end'}
      trigger={<AccountButton {...{ variant, user, hasUpdate }} />}
      head={
        <div className={`account-who account-who-${variant}`}>
          <b className="cut">{user.name || user.email}</b>
          {user.name && <span className="cut">{user.email}</span>}
        </div>
      }
      items={[
        'line',
        hasUpdate && {
          label: update.status === 'downloaded' ? 'Restart to update' : updateStatusLabel(update),
          accent: true,
          // Takes the status of this render, so the step started is the one the label named.
          onSelect: () => goOnWithUpdate(update),
        },
        hasUpdate && 'line',
        { label: 'Settings…', onSelect: () => void openSettings() },
        computer && {
          label: 'Change computer…',
          // The control is looked up at the click and not during the render. Without one, the
          // click does nothing.
          onSelect: () => webConnectionControl()?.choose(),
        },
        'line',
        { label: 'Sign Out', onSelect: () => void logout() },
      ]}
    />
  );
}

/**
 * Taken from the context, so it follows the account type. Null can be left out because the menu
 * returns before it draws a button without a user.
 */
type User = NonNullable<ReturnType<typeof useAuthContext>['user']>;
type AccountButtonProps = Omit<ComponentProps<'button'>, 'title'> & {
  variant: 'avatar' | 'full';
  user: User;
  hasUpdate: boolean;
};

/**
 * Props beyond the three named ones go on to the row or the button, so whatever the menu adds to
 * its trigger gets there. They are spread first, so the label and title set here win.
 */
function AccountButton({ variant, user, hasUpdate, ...button }: AccountButtonProps) {
  // An empty name counts as none: the address then moves into the title, and `name && email`
  // leaves the second line empty, so the address is not shown twice.
  const { name, email, avatar } = user;
  const face = (
    <span className="account-face">
      <Avatar name={name || email} picture={avatar ?? undefined} />
      {hasUpdate && <Dot tone="accent" />}
    </span>
  );
  return (
    <Tooltip label={email}>
      {variant === 'full' ? (
        <Row
          {...button}
          aria-label="Account"
          lead={face}
          title={name || email}
          second={name && email}
          end={<Icon name="down" />}
        />
      ) : (
        <Button {...button} kind="quiet" className="button-icon" aria-label="Account">
          {face}
        </Button>
      )}
    </Tooltip>
  );
}

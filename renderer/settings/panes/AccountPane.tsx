/*
 * Shows who is signed in, with a button to sign out, and passes the email on to the section that
 * exports or deletes the account's data.
 */
import { useAuthContext } from '../../account/AuthProvider';
import { Button } from '../../app/controls/Button';
import { SettingsGroup, SettingsRow } from '../SettingsRow';
import { YourDataSection } from '../YourDataSection';

export function AccountPane() {
  const { user, logout } = useAuthContext();
  // Shown for a moment, until the sign-in screen comes.
  if (!user) return <p>Not signed in.</p>;
  // With a name, the email goes below it; without one, the email becomes the title and is not
  // repeated.
  const { name, email } = user;
  return (
    <>
      <SettingsGroup>
        <SettingsRow title={name || email} help={name ? email : undefined}>
          <Button onClick={() => void logout()}>Sign out</Button>
        </SettingsRow>
      </SettingsGroup>
      <YourDataSection email={email} />
    </>
  );
}

/*
 * Draws a required update, maintenance and announcements in one region. The notices come from a
 * hook, the dismissed ids from a state that starts with the stored list, and each render combines
 * the two. A dismissal makes a new list, which the filter then applies at once. The update button
 * runs check, download and install in that order.
 */
import type { Announcement } from '@brenvik/shared-types';
import { useRef, useState } from 'react';
import { bridge } from '../app/bridge';
import { Button } from '../app/controls/Button';
import { Notice } from '../app/controls/Notice';
import { dismiss, readDismissed } from './dismissedNotices';
import './AppNotices.css';
import { useNotices } from './useNotices';

/** The notices above the app. Without a notice they take no room. */
export function AppNotices() {
  const notices = useNotices();
  // Passed as a function, so the stored list is read for the first render and not again on later
  // ones.
  const [dismissed, setDismissed] = useState(readDismissed);
  const cameFrom = useRef<Element>(null);
  if (!notices) return null;

  const { updateRequired, minVersion, maintenance } = notices;
  // The list counts only for announcements that can be dismissed. With 2 in the list, announcement
  // 2 still shows if its `dismissible` is false.
  const announcements = notices.announcements.filter(
    ({ id, dismissible }) => !dismissible || !dismissed.includes(id),
  );
  if (!updateRequired && !maintenance && announcements.length === 0) return null;
  return (
    <section
      className="app-notices"
      aria-label="Brenvik notices"
      onFocus={({ currentTarget, relatedTarget }) => {
        // React's focus events bubble, so this also sees the buttons inside. A step from one
        // notice to the next is not recorded, which keeps the element outside. If the focus came
        // from no element, null is stored and nothing is focused later.
        if (!currentTarget.contains(relatedTarget)) cameFrom.current = relatedTarget;
      }}
    >
      {updateRequired && <RequiredUpdate minVersion={minVersion} />}
      {maintenance && (
        <Notice tone="warn">
          <b>Maintenance</b>
          {maintenance.message && <span>{maintenance.message}</span>}
        </Notice>
      )}
      {announcements.map((announcement) => (
        <AnnouncementNotice
          key={announcement.id}
          announcement={announcement}
          onDismiss={() => {
            setDismissed(dismiss(dismissed, announcement.id));
            // The button disappears with its notice, so the focus goes back to where it was.
            if (cameFrom.current instanceof HTMLElement) cameFrom.current.focus();
          }}
        />
      ))}
    </section>
  );
}

function RequiredUpdate({ minVersion }: { minVersion: string | null }) {
  const [isUpdating, setUpdating] = useState(false);

  async function update() {
    setUpdating(true);
    try {
      await bridge.update.check();
      // A download that answers without success runs on to the last line, as does an error, and
      // the button is free again. The `await` in the return keeps a failed install inside this
      // `try`. After a successful one the button stays busy.
      const downloaded = await bridge.update.download();
      // The app ends now, and starts again as the new version.
      if (downloaded.success) return await bridge.update.install();
    } catch {
      // The button comes back, and the settings show what went wrong.
    }
    setUpdating(false);
  }

  const needed = minVersion ? ` — ${minVersion} or newer is needed` : '';
  return (
    <Notice
      tone="danger"
      action={
        <Button small busy={isUpdating && 'Updating…'} onClick={update}>
          Update now
        </Button>
      }
    >
      <b>Update required</b>
      <span>
        This version of Brenvik is no longer supported{needed}. Update to keep everything working.
      </span>
    </Notice>
  );
}

/**
 * Another level, or none, gives undefined here, and the announcement then sets no tone.
 */
const TONES = { warning: 'warn', critical: 'danger' } as const;

interface AnnouncementNoticeProps {
  announcement: Announcement;
  onDismiss: () => void;
}
function AnnouncementNotice({ announcement, onDismiss }: AnnouncementNoticeProps) {
  const { level, title, body, url, dismissible } = announcement;
  return (
    <Notice
      tone={TONES[level as keyof typeof TONES]}
      action={
        url && (
          <Button small onClick={() => void bridge.shell.openExternal(url).catch(() => {})}>
            Learn more
          </Button>
        )
      }
      onDismiss={dismissible ? onDismiss : undefined}
    >
      <b>{title}</b>
      {body && <span>{body}</span>}
    </Notice>
  );
}

/*
 * Offers the notification sounds in a select; the type of its value is derived from the option
 * list, so the two cannot drift apart.
 */
import { Select } from '../app/controls/Select';
import { NOTIFICATION_SOUND_OPTIONS } from './choices';

type Sound = (typeof NOTIFICATION_SOUND_OPTIONS)[number]['value'];

export const NotificationSoundSelect = ({
  value,
  onSelect,
}: {
  value: Sound;
  onSelect: (sound: Sound) => void;
}) => (
  <Select
    label="Notification sound"
    labelHidden
    options={NOTIFICATION_SOUND_OPTIONS}
    value={value}
    onChange={onSelect}
  />
);

import { Notice } from '../app/controls/Notice';

/** What went wrong, below the setting that it is about; nothing while all is well. */
export const SettingsError = ({ message }: { message: string | undefined }) =>
  message ? <Notice tone="danger">{message}</Notice> : null;

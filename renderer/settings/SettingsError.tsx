import { Notice } from '../app/controls/Notice';

/** The error message below a setting. Without an error it shows nothing. */
export const SettingsError = ({ message }: { message: string | undefined }) =>
  message ? <Notice tone="danger">{message}</Notice> : null;

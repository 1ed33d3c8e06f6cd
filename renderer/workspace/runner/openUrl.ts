/*
 * Opens addresses through the bridge, ignoring a refusal, and shortens them for labels.
 */
import { bridge } from '../../app/bridge';

export const openUrl = (url: string) => bridge.shell?.openExternal?.(url).catch(() => undefined);

export const shortUrl = (url: string) => url.replace(/^https?:\/\//, '').replace(/\/$/, '');

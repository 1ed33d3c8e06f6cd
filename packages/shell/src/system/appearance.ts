import type { Appearance } from '../contract';
import { run } from './run';

/** Before the first page can tell, the desktop's own settings do. */
export async function readAppearance(): Promise<Appearance> {
  const portal = await run(
    'gdbus',
    [
      'call',
      '--session',
      '--dest=org.freedesktop.portal.Desktop',
      '--object-path=/org/freedesktop/portal/desktop',
      '--method=org.freedesktop.portal.Settings.Read',
      'org.freedesktop.appearance',
      'color-scheme',
    ],
    { seconds: 2 },
  );
  if (portal?.code === 0) return /uint32 1\b/.test(portal.output.toString()) ? 'dark' : 'light';
  const settings = await run('gsettings', ['get', 'org.gnome.desktop.interface', 'color-scheme'], {
    seconds: 2,
  });
  return /dark/.test(settings?.output.toString() ?? '') ? 'dark' : 'light';
}

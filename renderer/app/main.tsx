/*
 * Prepares the document and then mounts one of two React trees into it. The location hash picks
 * the whole app or the voice orb, and the same choice decides how the boot screen goes away. The
 * theme and the error reporting are set up before the first render.
 */
import { createRoot } from 'react-dom/client';
import { AuthProvider } from '../account/AuthProvider';
import { VoicePuck } from '../assistant/feature';
import { App } from './App';
import { dismissBootSplash } from './boot/dismissBootSplash';
import { reportErrors } from './boot/reportErrors';
import { bridge } from './bridge';
import { Toasts } from './controls/Toasts';
import { PageDialogs } from './dialogs/PageDialogs';
import { ContextMenus } from './menu/ContextMenus';
import { ScreenBoundary } from './ScreenBoundary';
import { applyCachedTheme, ThemeProvider } from './theme';
import { isWebMode } from './webMode';
import { ZoomHud } from './ZoomHud';

/**
 * The boundary wraps App alone, so menus, dialogs and toasts lie outside what it catches.
 */
const AppRoot = () => (
  <ThemeProvider>
    <AuthProvider>
      <ScreenBoundary name="Brenvik">
        <App />
      </ScreenBoundary>
      <ZoomHud />
      <ContextMenus />
      <PageDialogs />
      <Toasts />
    </AuthProvider>
  </ThemeProvider>
);

/** The assistant's small window loads the same page, and shows the voice orb alone. */
const isOrb = location.hash === '#puck';

globalThis.platform ??= globalThis.bridge;
/**
 * Undefined in the web client or when the bridge lacks this call; then the root gets no platform
 * class.
 */
const system = isWebMode() ? undefined : bridge.app?.getPlatform?.();
if (system) document.documentElement.classList.add(`platform-${system}`);
reportErrors();
applyCachedTheme();
if (isOrb) document.getElementById('boot')?.remove();
else dismissBootSplash();

const root = document.getElementById('root');
if (root) {
  createRoot(root).render(
    isOrb ? (
      <ScreenBoundary name="the voice assistant">
        <ThemeProvider>
          <VoicePuck />
        </ThemeProvider>
      </ScreenBoundary>
    ) : (
      <AppRoot />
    ),
  );
}

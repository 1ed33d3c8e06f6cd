import type { PanelPageProps } from '../app/features/feature';
import { isWebMode } from '../app/webMode';
import { BrowserPanel } from './BrowserPanel';
import { WebPreviewPanel } from './WebPreviewPanel';

type BrowserPageProps = Pick<PanelPageProps, 'active' | 'focusRequest'>;

/** The built-in browser. Menus lie over its site, so it stays while one is open. */
export const BrowserPage = ({ active, focusRequest }: BrowserPageProps) =>
  isWebMode() ? (
    <WebPreviewPanel visible={active} />
  ) : (
    <BrowserPanel visible={active} focusRequest={focusRequest} />
  );

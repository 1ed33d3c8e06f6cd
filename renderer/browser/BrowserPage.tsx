import { useIsCovered } from '../app/coveredScreen';
import type { PanelPageProps } from '../app/features/feature';
import { isWebMode } from '../app/webMode';
import { BrowserPanel } from './BrowserPanel';
import { WebPreviewPanel } from './WebPreviewPanel';

type BrowserPageProps = Pick<PanelPageProps, 'active' | 'focusRequest'>;

/** The built-in browser. Menus lie over its site, so it stays while one is open. */
export function BrowserPage({ active, focusRequest }: BrowserPageProps) {
  const isCovered = useIsCovered();
  const visible = active && !isCovered;
  if (isWebMode()) return <WebPreviewPanel visible={visible} />;
  return <BrowserPanel visible={visible} focusRequest={focusRequest} />;
}

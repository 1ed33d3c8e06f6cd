import type { StandardAction } from '@brenvik/shared-types';
import { bridge } from '../bridge';
import { raiseEvent } from '../windowEvents';
import { setZoomLevel, ZOOM } from '../zoom';

/** A terminal draws its own selection, so it answers first; what nobody claims is the system's to copy. */
export function copy(): void {
  if (!raiseEvent('brenvik:copy-request')) bridge.window?.copy?.().catch(() => undefined);
}
export function selectAll(): void {
  if (!raiseEvent('brenvik:select-all-request'))
    bridge.window?.selectAll?.().catch(() => undefined);
}

const zoomBy = (step: number) => () => setZoomLevel((bridge.zoom?.getLevel?.() ?? 0) + step);

const leaveToWindow = (action: StandardAction) =>
  window.dispatchEvent(new CustomEvent('brenvik:window-action', { detail: action }));

/** What the page can do itself. The rest is for the desktop process, which hears it through this event. */
const OWN: Readonly<Partial<Record<StandardAction, () => void>>> = {
  newWindow: () => bridge.window?.new?.().catch(() => undefined),
  copy,
  selectAll,
  undo: () => raiseEvent('brenvik:edit-request', 'undo') || leaveToWindow('undo'),
  redo: () => raiseEvent('brenvik:edit-request', 'redo') || leaveToWindow('redo'),
  delete: () => raiseEvent('brenvik:edit-request', 'delete') || document.execCommand('delete'),
  pasteAndMatchStyle: async () => {
    const text = await bridge.clipboard?.readText?.().catch(() => '');
    if (!text || raiseEvent('brenvik:edit-request', { insert: text })) return;
    document.execCommand('insertText', false, text);
  },
  resetZoom: () => setZoomLevel(0),
  zoomIn: zoomBy(ZOOM.step),
  zoomOut: zoomBy(-ZOOM.step),
};

export function runStandardAction(action: StandardAction): void {
  const own = OWN[action];
  if (own) own();
  else leaveToWindow(action);
}

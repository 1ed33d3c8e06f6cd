import type { Stop } from '@brenvik/shared-types/stop';
import { useEffect, useState } from 'react';
import { createStore, useStore } from '../store';
import { Button } from './Button';
import type { IconKind } from './Icon';
import { Notice } from './Notice';
import type { Tone } from './tone';

interface Toast {
  text: string;
  tone?: Tone;
  icon?: IconKind;
  action?: { label: string; onSelect: () => void };
}

const SHOWN_MS = 8000;

interface ShownToast extends Toast {
  id: number;
}

let count = 0;
const toasts = createStore<readonly ShownToast[]>([]);
const remove = (toast: ShownToast) =>
  toasts.set(toasts.snapshot().filter((other) => other !== toast));

/** For news that comes while the person is elsewhere, never for what they have just done and can see. */
export function showToast(toast: Toast): Stop {
  count += 1;
  const shown = { ...toast, id: count };
  toasts.set([...toasts.snapshot(), shown]);
  return () => remove(shown);
}

/** The place of the toasts; a page holds one. Without any it draws nothing: the splash leaves at the first drawing. */
export function Toasts() {
  const shown = useStore(toasts);
  return (
    shown.length > 0 && (
      <section className="toasts" aria-label="Notifications">
        {shown.map((toast) => (
          <ToastView key={toast.id} toast={toast} />
        ))}
      </section>
    )
  );
}

function ToastView({ toast }: { toast: ShownToast }) {
  const [isHeld, setHeld] = useState(false);

  useEffect(() => {
    if (isHeld) return;
    const timer = setTimeout(() => remove(toast), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [isHeld, toast]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only waits while somebody reads
    <div
      onPointerEnter={() => setHeld(true)}
      onPointerLeave={() => setHeld(false)}
      onFocus={() => setHeld(true)}
      onBlur={() => setHeld(false)}
    >
      <Notice
        className="float"
        tone={toast.tone}
        icon={toast.icon}
        onDismiss={() => remove(toast)}
        action={
          toast.action && (
            <Button
              small
              onClick={() => {
                toast.action?.onSelect();
                remove(toast);
              }}
            >
              {toast.action.label}
            </Button>
          )
        }
      >
        {toast.text}
      </Notice>
    </div>
  );
}

import type { VoicePhase } from '@brenvik/shared-types';
import { type KeyboardEvent, type PointerEvent, useEffect, useRef, useState } from 'react';
import { bridge } from '../../app/bridge';
import { useBridgeEvent } from '../../app/useBridgeEvent';
import { boxReaching, MUTED_SIZE, orbZone } from './orbGeometry';
import { VoiceOrb } from './VoiceOrb';
import './VoicePuck.css';

/** A shorter way with the pointer is a click. */
const CLICK_PX = 4;

type Gesture =
  | { readonly kind: 'drag'; readonly dx: number; readonly dy: number; moved: number }
  | {
      readonly kind: 'resize';
      readonly x: number;
      readonly y: number;
      frame: number;
      side: number;
    };

/** The page of the orb's window: the user drags it, pulls its rim, and clicks it to mute the microphone. */
export function VoicePuck() {
  const { assistant } = bridge;
  const [side, setSide] = useState(window.innerWidth);
  const [micMuted, setMicMuted] = useState(false);
  const [grip, setGrip] = useState<'rim' | 'dragging' | 'resizing'>();
  const gesture = useRef<Gesture>(undefined);
  const isThrough = useRef<boolean>(undefined);
  /** The window with the microphone sends levels twenty times a second. They are only drawn. */
  const heard = useRef({ level: 0, speechLevel: 0, bands: [0, 0, 0, 0] });
  const phase = useRef<VoicePhase>('listening');

  useBridgeEvent(assistant?.onVoiceState, (voice) => {
    phase.current = voice.active ? voice.phase : 'idle';
  });
  useBridgeEvent(assistant?.onVoiceMeter, (meter) => {
    const { level, speechLevel, bands } = meter;
    const kept = bands.length > 0 ? bands.slice(0, 4) : heard.current.bands;
    heard.current = { level, speechLevel, bands: [...kept] };
    setMicMuted(meter.micMuted);
  });

  /** The way from the centre, measured on a sphere of full size. */
  const wayOut = (x: number, y: number) => Math.hypot(x, y) / (micMuted ? MUTED_SIZE : 1);
  const zoneAt = ({ clientX, clientY }: { clientX: number; clientY: number }) =>
    orbZone(side, wayOut(clientX - side / 2, clientY - side / 2));

  /** Clicks beside the sphere are for what lies beneath. A gesture keeps the pointer also when it runs ahead. */
  function letThrough(isBeside: boolean): void {
    const through = isBeside && !gesture.current;
    if (through === isThrough.current) return;
    isThrough.current = through;
    assistant?.puckThrough?.(through);
  }
  useEffect(() => {
    const resized = () => setSide(window.innerWidth);
    window.addEventListener('resize', resized);
    return () => window.removeEventListener('resize', resized);
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, before the pointer is known
  useEffect(() => letThrough(true), []);

  function press(event: PointerEvent<HTMLElement>): void {
    const zone = zoneAt(event);
    if (zone === 'beside' || event.button !== 0) return;
    event.preventDefault();
    event.currentTarget.setPointerCapture(event.pointerId);
    const { clientX, clientY, screenX, screenY } = event;
    if (zone === 'rim') {
      const center = { x: screenX - clientX + side / 2, y: screenY - clientY + side / 2 };
      gesture.current = { kind: 'resize', ...center, frame: 0, side: 0 };
    } else gesture.current = { kind: 'drag', dx: clientX, dy: clientY, moved: 0 };
    setGrip(zone === 'rim' ? 'resizing' : 'dragging');
    letThrough(false);
  }

  function move(event: PointerEvent): void {
    const now = gesture.current;
    if (!now) {
      const zone = zoneAt(event);
      setGrip(zone === 'rim' ? 'rim' : undefined);
      letThrough(zone === 'beside');
    } else if (now.kind === 'drag') {
      now.moved += Math.abs(event.movementX) + Math.abs(event.movementY);
      assistant?.puckMove?.({ x: event.screenX - now.dx, y: event.screenY - now.dy });
    } else {
      // The edge of the sphere follows the pointer.
      now.side = boxReaching(wayOut(event.screenX - now.x, event.screenY - now.y));
      now.frame ||= requestAnimationFrame(() => {
        now.frame = 0;
        assistant?.puckResize?.(now.side);
      });
    }
  }

  function release(event: PointerEvent): void {
    const ended = gesture.current;
    if (!ended) return;
    gesture.current = undefined;
    if (ended.kind === 'resize') cancelAnimationFrame(ended.frame);
    assistant?.puckDropped?.();
    if (ended.kind === 'drag' && ended.moved < CLICK_PX) assistant?.puckCommand?.('mic');
    setGrip(undefined);
    letThrough(zoneAt(event) === 'beside');
  }

  function pressKey(event: KeyboardEvent): void {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    event.preventDefault();
    assistant?.puckCommand?.('mic');
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a button element would take the drag for itself
    <div
      className="voice-puck"
      role="button"
      tabIndex={0}
      aria-label={micMuted ? 'Unmute microphone' : 'Mute microphone'}
      aria-pressed={micMuted}
      title={`${micMuted ? 'Unmute' : 'Mute'} · drag to move · pull the rim to resize`}
      data-grip={grip === 'resizing' ? 'rim' : grip}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={release}
      onPointerLeave={() => {
        if (gesture.current) return;
        setGrip(undefined);
        letThrough(true);
      }}
      onKeyDown={pressKey}
    >
      <VoiceOrb
        size={side}
        read={() => ({ ...heard.current, phase: phase.current, muted: micMuted })}
      />
    </div>
  );
}

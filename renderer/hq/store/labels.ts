import type { AgentPhase, StaffPosition } from '@brenvik/shared-types';
import { getHqState } from './hqState';

export const AGENT_PHASE_LABELS: Readonly<Record<AgentPhase, string>> = {
  idle: 'Idle',
  queued: 'Queued',
  waking: 'Waking up',
  thinking: 'Thinking',
  reading: 'Reading',
  editing: 'Editing',
  'running-cmd': 'Running',
  'waiting-approval': 'Needs you',
  asking: 'Asking',
  'handing-off': 'Handing off',
  meeting: 'In a meeting',
  done: 'Done',
  failed: 'Failed',
  paused: 'Paused',
};

export const POSITION_LABELS: Readonly<Record<StaffPosition, string>> = {
  assistant: 'Assistant',
  'product-manager': 'Product manager',
  'team-lead': 'Team lead',
  developer: 'Developer',
  qa: 'QA',
  security: 'Security',
  automation: 'Automation',
  specialist: 'Specialist',
};

/** In the order in which teams are sorted. */
export const ROLE_CHOICES = [
  { id: 'pm', label: 'Product manager', plural: 'Product managers' },
  { id: 'lead', label: 'Team lead', plural: 'Team leads' },
  { id: 'backend', label: 'Backend', plural: 'Backend engineers' },
  { id: 'frontend', label: 'Frontend', plural: 'Frontend engineers' },
  { id: 'fullstack', label: 'Full-stack', plural: 'Full-stack engineers' },
  { id: 'mobile', label: 'Mobile', plural: 'Mobile engineers' },
  { id: 'database', label: 'Database', plural: 'Database engineers' },
  { id: 'devops', label: 'DevOps', plural: 'DevOps engineers' },
  { id: 'qa', label: 'QA', plural: 'QA engineers' },
  { id: 'security', label: 'Security', plural: 'Security engineers' },
] as const;
export type RoleId = (typeof ROLE_CHOICES)[number]['id'];

/** 12400 is "12k", 1500000 is "1.5M". */
export function formatTokens(count: number): string {
  if (count >= 1_000_000) return `${(count / 1_000_000).toFixed(1)}M`;
  return count >= 1000 ? `${Math.round(count / 1000)}k` : String(count);
}

/** Minutes and seconds: "1:05", "75:00". */
export function formatElapsed(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

/** Of the first two words. */
export function initials(name: string): string {
  const words = name.trim().split(/\s+/).slice(0, 2);
  return (
    words
      .map((word) => [...word].slice(0, 1))
      .join('')
      .toUpperCase() || '?'
  );
}

const CLOCK = new Intl.DateTimeFormat(undefined, { hour: '2-digit', minute: '2-digit' });
const DAY_AND_CLOCK = new Intl.DateTimeFormat(undefined, {
  ...{ day: 'numeric', month: 'short', hour: '2-digit', minute: '2-digit' },
});
/** For lists that name the day themselves. Both take a time after the company's start. */
export const officeClock = (time: number) => CLOCK.format(getHqState().origin + time);
/** The time of day, with the date when that was not today. */
export function officeTime(time: number): string {
  const at = getHqState().origin + time;
  const isToday = new Date(at).toDateString() === new Date().toDateString();
  return (isToday ? CLOCK : DAY_AND_CLOCK).format(at);
}

/** Whether a text contains a word and not only as a part of another one. */
export function hasWord(text: string | undefined, word: string): boolean {
  // The board asks about each of its cards with every event. Making the pattern takes a hundred times as long.
  if (!text?.includes(word)) return false;
  const literal = word.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  return new RegExp(`(?<![\\p{L}\\p{N}_])${literal}(?![\\p{L}\\p{N}_])`, 'u').test(text);
}

/** The first look at a text in Markdown, in one line and without its signs. */
export const plainLine = (text: string): string =>
  text
    .replace(/\*\*|__|`/g, '')
    .replace(/^(#+\s*|>\s*)+/gm, '')
    .replace(/\s+/g, ' ')
    .trim();

export const truncateText = (text: string, length = 90): string =>
  text.length > length ? `${text.slice(0, length - 1)}…` : text;

/** "example.com/tides" of a whole address. Empty when it is none. */
export function urlHostPath(address: string | undefined): string {
  const url = address ? URL.parse(address) : null;
  if (!url) return '';
  return url.host + (url.pathname === '/' ? '' : url.pathname);
}

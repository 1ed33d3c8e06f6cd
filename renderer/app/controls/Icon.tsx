/*
 * Gives the controls one way to draw an icon, by a name from a shared table or by a lucide
 * component handed in directly. A few drawings are made here in lucide's own format, so they take
 * the same props as the imported ones. The names are derived from the table, so a new entry there
 * extends the type and the list of names with it.
 */
import {
  Archive,
  ArrowDown,
  ArrowUp,
  Bell,
  Building2,
  ChartNoAxesColumn,
  Check,
  ChevronDown,
  ChevronLeft,
  ChevronRight,
  ChevronUp,
  CircleAlert,
  Coffee,
  Columns2,
  Copy,
  createLucideIcon,
  Database,
  Ellipsis,
  ExternalLink,
  Eye,
  File,
  Folder,
  GitBranch,
  GitCommitHorizontal,
  GitPullRequest,
  Globe,
  Hash,
  Inbox,
  Info,
  Link,
  List,
  ListFilter,
  ListTree,
  type LucideIcon,
  type LucideProps,
  Maximize,
  Maximize2,
  MessageCircle,
  Mic,
  Minus,
  PanelLeft,
  PanelRight,
  Paperclip,
  Pencil,
  Pin,
  Play,
  Plug,
  Plus,
  RotateCw,
  Rows2,
  Search,
  Server,
  Settings,
  Shield,
  Sparkle,
  SquareTerminal,
  Sun,
  Terminal,
  Trash2,
  Undo2,
  User,
  UserPlus,
  Users,
  Volume2,
  X,
} from 'lucide-react';
import { classes } from './classes';

/**
 * Lucide sets `fill="none"` on the whole svg; the style on the rectangle overrides it, so the
 * square is solid in the text's colour.
 */
const Stop = createLucideIcon('stop', [
  [
    'rect',
    { key: 'a', x: 7, y: 7, width: 10, height: 10, rx: 1.5, style: { fill: 'currentColor' } },
  ],
]);
/**
 * The lines run from rim to rim, not from centre to centre: the first starts at x 8.3, which is 6
 * + 2.3, and ends at 15.7, which is 18 − 2.3. Moving a circle means moving its lines too.
 */
const Memory = createLucideIcon('memory', [
  ['circle', { key: 'b', cx: 6, cy: 7, r: 2.3 }],
  ['circle', { key: 'c', cx: 18, cy: 8.5, r: 2.3 }],
  ['circle', { key: 'd', cx: 11, cy: 18, r: 2.3 }],
  ['path', { key: 'e', d: 'm8.3 7.3 7.4.9M7 9.1l3.1 6.8M16.7 10.4l-4.3 5.7' }],
]);
/**
 * The rear window is an open path, as the front one covers its corner: it starts on the front's
 * top edge at (8, 8) and ends on its right edge at (15.5, 15).
 */
const Windows = createLucideIcon('windows', [
  ['rect', { key: 'f', x: 3.5, y: 8, width: 12, height: 11, rx: 2 }],
  ['path', { key: 'g', d: 'M8 8V6.5a2 2 0 0 1 2-2h8.5a2 2 0 0 1 2 2V13a2 2 0 0 1-2 2h-3' }],
]);
const Turn = createLucideIcon('turn', [
  [
    'path',
    { key: 'h', d: 'M4 12a8 8 0 0 1 13.7-5.6L20 8.7M20 4v4.7h-4.7M8 16l4 2.3 4-2.3M12 18.3V13' },
  ],
]);

/** The same icon for the same thing everywhere. What only one feature draws, it imports from lucide-react. */
const ICONS = {
  sidebar: PanelLeft,
  panel: PanelRight,
  search: Search,
  command: Terminal,
  left: ChevronLeft,
  right: ChevronRight,
  down: ChevronDown,
  up: ChevronUp,
  'arrow-up': ArrowUp,
  'arrow-down': ArrowDown,
  more: Ellipsis,
  expand: Maximize2,
  external: ExternalLink,
  'split-right': Columns2,
  'split-down': Rows2,
  fill: Maximize,

  plus: Plus,
  minus: Minus,
  close: X,
  check: Check,
  play: Play,
  stop: Stop,
  refresh: RotateCw,
  undo: Undo2,
  copy: Copy,
  pencil: Pencil,
  trash: Trash2,
  archive: Archive,
  pin: Pin,
  filter: ListFilter,
  tree: ListTree,
  attach: Paperclip,
  mic: Mic,
  sound: Volume2,

  star: Sparkle,
  chat: MessageCircle,
  terminal: SquareTerminal,
  branch: GitBranch,
  commit: GitCommitHorizontal,
  pull: GitPullRequest,
  folder: Folder,
  file: File,
  list: List,
  globe: Globe,
  shield: Shield,
  eye: Eye,
  alert: CircleAlert,

  inbox: Inbox,
  hash: Hash,
  cup: Coffee,
  building: Building2,
  people: Users,
  hire: UserPlus,
  turn: Turn,
  windows: Windows,

  gear: Settings,
  sun: Sun,
  user: User,
  bell: Bell,
  bars: ChartNoAxesColumn,
  links: Link,
  plug: Plug,
  memory: Memory,
  servers: Server,
  disk: Database,
  info: Info,
} satisfies Record<string, LucideIcon>;

/**
 * Works because the table uses `satisfies`: annotated as a Record, its keys would widen to string
 * and a misspelt name would compile.
 */
export type IconName = keyof typeof ICONS;
/** Every control that shows an icon takes a name of the table or a lucide icon. */
export type IconKind = IconName | LucideIcon;

/**
 * `Object.keys` is typed as string[], hence the cast. The names come in the order of the table.
 */
export const ICON_NAMES = Object.keys(ICONS) as IconName[];

type IconProps = Omit<LucideProps, 'name' | 'ref'> & {
  name: IconKind;
  /** Only for an icon that stands alone and says something; beside a word it is decoration. */
  label?: string;
};

export function Icon({ name, label, className, ...rest }: IconProps) {
  // A lucide icon is a component and never a string, so the type alone tells the two kinds apart.
  const Drawing = typeof name === 'string' ? ICONS[name] : name;
  const spoken = label ? { role: 'img', 'aria-label': label } : { 'aria-hidden': true };
  // The caller's props come after the spoken ones and can override them; the class is merged, so
  // "icon" stays.
  return <Drawing {...spoken} {...rest} className={classes('icon', className)} />;
}

/** The lead of a row that opens; it turns by itself with the row's expanded state. */
export const Caret = () => <Icon name="right" className="caret" />;

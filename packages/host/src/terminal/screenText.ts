import type { IBuffer, IBufferCell, IBufferLine, Terminal } from '@xterm/headless';

type Style = Omit<IBufferCell, 'getWidth' | 'getChars' | 'getCode'>;

/** What a terminal knows and its public face does not tell; the version is pinned. */
interface Inside {
  readonly coreService: {
    readonly isCursorHidden: boolean;
    readonly decPrivateModes: { readonly cursorStyle?: string; readonly cursorBlink?: boolean };
  };
  readonly coreMouseService: { readonly activeEncoding: string };
  readonly buffer: { readonly scrollTop: number; readonly scrollBottom: number };
  readonly _inputHandler: { readonly _curAttrData: Style };
}
const insideOf = (terminal: Terminal) => (terminal as unknown as { readonly _core: Inside })._core;

function colorCodes(style: Style, side: 'Fg' | 'Bg'): string {
  const color = style[`get${side}Color`]();
  const base = side === 'Fg' ? 30 : 40;
  if (style[`is${side}RGB`]()) {
    return `;${base + 8};2;${color >>> 16};${(color >>> 8) & 255};${color & 255}`;
  }
  if (!style[`is${side}Palette`]()) return '';
  if (color >= 16) return `;${base + 8};5;${color}`;
  return `;${color < 8 ? base + color : base + 52 + color}`;
}

/** The whole style each time: what stood before does not matter. */
function styleCodes(style: Style): string {
  if (style.isAttributeDefault()) return '\x1b[m';
  const flags = [
    [style.isBold(), 1],
    [style.isDim(), 2],
    [style.isItalic(), 3],
    [style.isUnderline(), 4],
    [style.isBlink(), 5],
    [style.isInverse(), 7],
    [style.isInvisible(), 8],
    [style.isStrikethrough(), 9],
    [style.isOverline(), 53],
  ];
  const set = flags.map(([on, code]) => (on ? `;${code}` : '')).join('');
  return `\x1b[0${set}${colorCodes(style, 'Fg')}${colorCodes(style, 'Bg')}m`;
}

/** A row's own memory: three numbers for each cell. The first holds its letter and its width, the others its style. */
interface RowInside {
  readonly _line: { readonly _data: Uint32Array; getTrimmedLength(): number };
}
const LETTER = 0x1fffff;
const WIDTH_SHIFT = 22;

const letters = new Uint16Array(8192);
const letterBytes = Buffer.from(letters.buffer);

/** The cells of a row as text. A row at a time this is ten times as fast as the terminal's own way, letter by letter. */
function cellsText(line: IBufferLine, cells: Uint32Array, from: number, end: number): string {
  let count = 0;
  for (let column = from; column < end; ) {
    const cell = cells[column * 3] ?? 0;
    const letter = cell & LETTER;
    // Letters with accents of their own lie elsewhere, and some take two units.
    if (cell & (LETTER + 1) || letter > 0xffff) return line.translateToString(false, from, end);
    letters[count++] = letter || 0x20;
    column += cell >>> WIDTH_SHIFT || 1;
  }
  return letterBytes.toString('utf16le', 0, count * 2);
}

/** One row, with nothing of its style left behind: the next line would begin in its colour. */
function rowText(buffer: IBuffer, row: number, cell: IBufferCell): string {
  const line = buffer.getLine(row);
  if (!line) return '';
  const { _line: inside } = line as unknown as RowInside;
  const { _data: cells } = inside;
  const fills = buffer.getLine(row + 1)?.isWrapped ?? false;
  const end = fills ? line.length : inside.getTrimmedLength();
  let text = '';
  let codes = '\x1b[m';
  const wear = (style: Style) => {
    const next = style.isAttributeDefault() ? '\x1b[m' : styleCodes(style);
    if (next !== codes) text += next;
    codes = next;
  };
  for (let column = 0; column < end; ) {
    // Cells of one style go together: asking for each alone would take ten times as long.
    let next = column + 1;
    while (
      next < end &&
      cells[next * 3 + 1] === cells[column * 3 + 1] &&
      cells[next * 3 + 2] === cells[column * 3 + 2]
    ) {
      next += 1;
    }
    line.getCell(column, cell);
    wear(cell);
    text += cellsText(line, cells, column, next);
    column = next;
  }
  if (line.getCell(end, cell) && !cell.isBgDefault()) {
    wear(cell);
    text += '\x1b[K';
  }
  return codes === '\x1b[m' ? text : `${text}\x1b[m`;
}

/** Rows as a terminal would have to print them; `marks` holds what belongs before a row. */
export function rowsText(
  buffer: IBuffer,
  from: number,
  end: number,
  marks: ReadonlyMap<number, string>,
): string {
  const cell = buffer.getNullCell();
  let text = '';
  for (let row = from; row < end; row += 1) {
    if (row > 0 && !buffer.getLine(row)?.isWrapped) text += '\r\n';
    text += (marks.get(row) ?? '') + rowText(buffer, row, cell);
  }
  return text;
}

/** How many rows count: below the cursor of a screen that never scrolled lies nothing. */
export function rowsInUse(buffer: IBuffer): number {
  if (buffer.baseY > 0) return buffer.length;
  let last = buffer.length - 1;
  while (last > buffer.cursorY && !buffer.getLine(last)?.translateToString(true)) last -= 1;
  return last + 1;
}

/** From the end of the last row to where the cursor stands. */
function cursorFrom(buffer: IBuffer, lastRow: number, columns: number): string {
  const up = lastRow - (buffer.baseY + buffer.cursorY);
  const column = Math.min(buffer.cursorX, columns - 1);
  let text = `${up > 0 ? `\x1b[${up}A` : ''}\r${column > 0 ? `\x1b[${column}C` : ''}`;
  if (buffer.cursorX === columns) {
    // Only a printed character leaves the cursor behind the last column.
    const cell = buffer.getLine(buffer.baseY + buffer.cursorY)?.getCell(column);
    if (cell) text += styleCodes(cell) + (cell.getChars() || ' ');
  }
  return text;
}

const MOUSE_MODES = { none: '', x10: '9', vt200: '1000', drag: '1002', any: '1003' };
const CURSOR_SHAPES: Readonly<Record<string, number>> = { block: 2, underline: 4, bar: 6 };

function modesText(terminal: Terminal): string {
  const { modes } = terminal;
  const { coreService, coreMouseService } = insideOf(terminal);
  const { cursorStyle = '', cursorBlink } = coreService.decPrivateModes;
  const shape = CURSOR_SHAPES[cursorStyle];
  const set = [
    [modes.applicationCursorKeysMode, '?1h'],
    [modes.applicationKeypadMode, '?66h'],
    [modes.bracketedPasteMode, '?2004h'],
    [modes.reverseWraparoundMode, '?45h'],
    [modes.sendFocusMode, '?1004h'],
    [!modes.wraparoundMode, '?7l'],
    [modes.mouseTrackingMode !== 'none', `?${MOUSE_MODES[modes.mouseTrackingMode]}h`],
    [coreMouseService.activeEncoding === 'SGR', '?1006h'],
    [coreMouseService.activeEncoding === 'SGR_PIXELS', '?1016h'],
    [shape !== undefined, `${(shape ?? 0) - (cursorBlink ? 1 : 0)} q`],
    [coreService.isCursorHidden, '?25l'],
    [modes.insertMode, '4h'],
  ] as const;
  return set.map(([on, code]) => (on ? `\x1b[${code}` : '')).join('');
}

/**
 * What follows the rows of the normal screen: its cursor, the other screen when a program fills it, and the modes. A
 * program sets all this once and trusts it from then on.
 */
export function stateText(terminal: Terminal): string {
  const { normal, active } = terminal.buffer;
  let text = cursorFrom(normal, rowsInUse(normal) - 1, terminal.cols);
  if (active.type === 'alternate') {
    text += `\x1b[m\x1b[?1049h\x1b[H${rowsText(active, 0, active.length, new Map())}`;
    text += cursorFrom(active, active.length - 1, terminal.cols);
  }
  const { buffer, _inputHandler } = insideOf(terminal);
  const { originMode } = terminal.modes;
  if (originMode || buffer.scrollTop > 0 || buffer.scrollBottom < terminal.rows - 1) {
    // Both move the cursor to the corner.
    const region = `\x1b[${buffer.scrollTop + 1};${buffer.scrollBottom + 1}r`;
    text += `\x1b7${region}${originMode ? '\x1b[?6h' : ''}\x1b8`;
  }
  return text + modesText(terminal) + styleCodes(_inputHandler._curAttrData);
}

import { type FileDialog, NotPossible, type Question } from '../contract';
import { type Ran, run } from './run';

/** The X11 id of the window to which a dialog belongs. */
type Parent = number | undefined;

/** The exit code is the same if the user closed the dialog and if it could not open. Only the second prints an error. */
function chosen(ran: Ran): string | undefined {
  if (ran.code === 0) return ran.output.toString('utf8').replace(/\n$/, '');
  if (/display|Gtk-ERROR|could not connect/i.test(ran.errors)) throw new NotPossible(NO_DIALOGS);
  return undefined;
}
const NO_DIALOGS = 'There is no program for dialogs on this computer.';

const firstOf = async (...tries: readonly (() => Promise<Ran | undefined>)[]): Promise<Ran> => {
  for (const attempt of tries) {
    const ran = await attempt();
    if (ran) return ran;
  }
  throw new NotPossible(NO_DIALOGS);
};

const isKde = () => /KDE/i.test(process.env.XDG_CURRENT_DESKTOP ?? '');

/** The dialog of the running desktop comes first, then the other one, which looks foreign there. */
const inOrder = <T>(zenity: T, kdialog: T) => (isKde() ? [kdialog, zenity] : [zenity, kdialog]);

export async function pickFiles(parent: Parent, dialog: FileDialog): Promise<readonly string[]> {
  const { title, kind, many, startAt, filters = [] } = dialog;
  const patterns = filters.map(({ name, extensions }) => ({
    name,
    globs: extensions.map((extension) => `*.${extension}`).join(' '),
  }));
  const zenity = () =>
    run('zenity', [
      '--file-selection',
      `--title=${title}`,
      ...(startAt ? [`--filename=${startAt}`] : []),
      ...(kind === 'openFolder' ? ['--directory'] : []),
      ...(kind === 'newFolder' ? ['--save'] : []),
      ...(kind === 'save' ? ['--save', '--confirm-overwrite'] : []),
      ...(many ? ['--multiple', '--separator=\n'] : []),
      ...patterns.map(({ name, globs }) => `--file-filter=${name} | ${globs}`),
      ...(parent ? ['--modal', `--attach=${parent}`] : []),
    ]);
  const kdialog = () =>
    run('kdialog', [
      ...(parent ? ['--attach', String(parent)] : []),
      '--title',
      title,
      ...(many ? ['--multiple', '--separate-output'] : []),
      {
        openFile: '--getopenfilename',
        openFolder: '--getexistingdirectory',
        newFolder: '--getsavefilename',
        save: '--getsavefilename',
      }[kind],
      startAt ?? process.env.HOME ?? '/',
      ...(patterns.length
        ? [patterns.map(({ name, globs }) => `${name} (${globs})`).join('\n')]
        : []),
    ]);
  const answer = chosen(await firstOf(...inOrder(zenity, kdialog)));
  // Every path begins with "/", so any other line break is part of a name.
  return answer ? (many ? answer.split(/\n(?=\/)/) : [answer]) : [];
}

const escapeMarkup = (text: string) =>
  text.replace(/[&<>]/g, (sign) => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;' })[sign] ?? sign);

export async function askQuestion(parent: Parent, question: Question): Promise<number> {
  const { title, message, detail, buttons, cancel } = question;
  const text = detail ? `${message}\n\n${detail}` : message;
  const zenity = async () => {
    const ran = await run('zenity', [
      '--question',
      '--switch',
      `--title=${title}`,
      `--text=${escapeMarkup(text)}`,
      // The last button is at the right end, where the first choice belongs.
      ...buttons.toReversed().map((button) => `--extra-button=${button}`),
      ...(parent ? ['--modal', `--attach=${parent}`] : []),
    ]);
    // With custom buttons the exit code is always 1, and the output is the pressed button.
    const pressed = ran?.output.toString('utf8').trim();
    return ran && pressed ? { ...ran, code: 0 } : ran;
  };
  const kdialog = async () => {
    const [yes = 'OK', no, third] = buttons;
    const ran = await run('kdialog', [
      ...(parent ? ['--attach', String(parent)] : []),
      '--title',
      title,
      third ? '--yesnocancel' : no ? '--yesno' : '--msgbox',
      text,
      ...(no ? ['--yes-label', yes, '--no-label', no] : []),
      ...(third ? ['--cancel-label', third] : []),
    ]);
    const pressed = ran && buttons[ran.code];
    return ran && pressed ? { ...ran, code: 0, output: Buffer.from(pressed) } : ran;
  };
  const pressed = chosen(await firstOf(...inOrder(zenity, kdialog)));
  const index = pressed === undefined ? -1 : buttons.indexOf(pressed);
  return index < 0 ? cancel : index;
}

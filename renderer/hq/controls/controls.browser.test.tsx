/*
 * Drives the mention field, the marked text and the stop button with real key presses and clicks.
 * The field tests go through `showField`, which renders a stateful wrapper, waits for the focus
 * and hands back the field, a reader for the suggestion rows and the submit spy. Waiting for the
 * focus matters because the keyboard types into whatever is focused.
 */
import { type ProjectGrant, STARTER_TEAM } from '@brenvik/shared-types';
import { type ComponentProps, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { MentionInput } from './MentionInput';
import { MentionText } from './MentionText';
import { StopButton } from './StopButton';

/**
 * The ids follow the positions, so `a2` is Ann-Marie Low, whom the test of featured people relies
 * on.
 */
const AGENTS = ['Maya Chen', 'Deniz Kara', 'Ann-Marie Low'].map((name, index) => {
  const [first] = STARTER_TEAM;
  if (!first) throw new Error('The starter team is empty');
  return { ...first, id: `a${index}`, name, role: 'Developer' };
});
/**
 * The name differs from the folder, so a match on "ma" can only come from the name.
 */
const GARDEN = { projectId: '/code/garden', name: 'Marigolds' } as ProjectGrant;

/**
 * The input is controlled, so its value must live in state here or typing would not show. Props of
 * a test are spread last and win over the shared ones.
 */
function Field(props: Partial<ComponentProps<typeof MentionInput>>) {
  const [value, onChange] = useState('');
  const shared = { agents: AGENTS, projects: [GARDEN], ariaLabel: 'Message', autoFocus: true };
  return <MentionInput onSubmit={vi.fn()} {...{ ...shared, value, onChange, ...props }} />;
}

async function showField(props: ComponentProps<typeof Field> = {}) {
  const onSubmit = vi.fn();
  const screen = await render(<Field {...{ onSubmit, ...props }} />);
  const field = screen.getByLabelText('Message');
  await expect.element(field).toHaveFocus();
  // The text of a row runs together from glyph, label and detail: "M", "Maya Chen" and "Developer"
  // give "MMaya ChenDeveloper".
  const options = () =>
    screen
      .getByRole('option')
      .elements()
      .map((row) => row.textContent);
  return { screen, field, options, onSubmit };
}

test('a mention is completed from people and projects, and one undo takes it back', async () => {
  const { screen, field, options, onSubmit } = await showField();
  await userEvent.keyboard('ask m@ma');
  expect(options(), 'after a letter').toEqual([]);

  await userEvent.keyboard('{Control>}a{/Control}{Delete}ask @ma');
  await expect
    .poll(options)
    .toEqual(['MMaya ChenDeveloper', 'AAnn-Marie LowDeveloper', '▣MarigoldsProject']);
  // One step up from the freshly opened list lands on its last row, Marigolds. Enter then takes
  // that row instead of submitting, and the completion brings its own space before "now".
  await userEvent.keyboard('{ArrowUp}{Enter}now');
  await expect.element(field).toHaveValue('ask @Marigolds now');
  expect(onSubmit).not.toHaveBeenCalled();
  await expect.element(screen.getByRole('listbox')).not.toBeInTheDocument();

  // The first undo removes the typed "now", the second the whole completion, which leaves what was
  // typed before it.
  await userEvent.keyboard('{Control>}zz{/Control}');
  await expect.element(field).toHaveValue('ask @ma');
});

test('people of the ticket are suggested first, and a press takes one without moving the focus', async () => {
  const featured = { ids: ['a2'], note: 'on this ticket' };
  const { screen, field, options } = await showField({ featured, multiline: true });
  await userEvent.keyboard('@');
  await expect.poll(() => options()[0]).toBe('AAnn-Marie Lowon this ticket · Developer');
  await screen.getByRole('option', { name: 'Deniz' }).click();
  await expect.element(field).toHaveValue('@Deniz Kara ');
  await expect.element(field).toHaveFocus();
});

test('Escape closes only the list, and clears a command', async () => {
  const outer = vi.fn();
  const onCommand = vi.fn();
  const commands = [{ name: 'clear', detail: 'Delete this conversation for good' }];
  const { field, options } = await showField({ commands, onCommand });
  window.addEventListener('keydown', outer);
  await userEvent.keyboard('/c');
  await expect.poll(options).toHaveLength(1);
  // Typing "/c" has already reached the window listener, so its calls are dropped to count Escape
  // alone.
  outer.mockClear();
  await userEvent.keyboard('{Escape}');
  await expect.element(field).toHaveValue('');
  expect(outer).not.toHaveBeenCalled();
  window.removeEventListener('keydown', outer);

  // Tab takes the suggested command, which is reported by its full name and not written into the
  // field.
  await userEvent.keyboard('/cl{Tab}');
  expect(onCommand.mock.calls).toEqual([['clear']]);
  await expect.element(field).toHaveValue('');
});

// The last column is the number of submits expected. Shift with Enter does not submit a single
// line, and Control with Enter does not either once the owner's handler returns true.
test.each([
  ['one line', {}, '{Enter}', 1],
  ['one line, Shift', {}, '{Shift>}{Enter}{/Shift}', 0],
  [
    'one line, taken by the owner',
    { onCommandEnter: () => true },
    '{Control>}{Enter}{/Control}',
    0,
  ],
  ['several lines', { multiline: true }, '{Enter}', 0],
  ['several lines, Control', { multiline: true }, '{Control>}{Enter}{/Control}', 1],
])('Enter in a field of %s', async (_name, props, keys, submits) => {
  const { onSubmit } = await showField(props);
  await userEvent.keyboard(`done${keys}`);
  expect(onSubmit).toHaveBeenCalledTimes(submits);
});

test('full and first names are marked in a text, whatever their case', async () => {
  const text = '@Maya Chen and @deniz, not @bob';
  const screen = await render(<MentionText text={text} people={AGENTS} />);
  const marks = [...screen.container.querySelectorAll('mark')].map((mark) => mark.textContent);
  expect(marks).toEqual(['@Maya Chen', '@deniz']);
  expect(screen.container).toHaveTextContent(text);
});

test('a stop takes two presses, reaches no row below it, and can be tried again after a failure', async () => {
  const row = vi.fn();
  // Each call of `onStop` puts its resolver here, so the test decides when the stop ends and can
  // look at the busy state in between.
  let answer = (_stopped: boolean) => {};
  const onStop = vi.fn(() => new Promise<boolean>((resolve) => (answer = resolve)));
  const screen = await render(
    // biome-ignore lint/a11y: a row that can be pressed
    <div onClick={row}>
      <StopButton what="TIDE-4" onStop={onStop} />
    </div>,
  );
  // The first click of the pair arms the button. The second arrives with a `detail` of 2 and is
  // ignored, so the button is left asking for confirmation.
  await userEvent.dblClick(screen.getByRole('button', { name: 'Stop TIDE-4', exact: true }));
  expect(onStop).not.toHaveBeenCalled();
  await screen.getByRole('button', { name: 'Confirm: stop TIDE-4' }).click();
  const busy = screen.getByRole('button', { name: 'Stop TIDE-4', exact: true });
  await expect.element(busy).toHaveTextContent('Stopping…');
  // The click is forced past the checks that a busy button might not pass. The counts then show
  // one stop in total and no press on the row.
  await busy.click({ force: true });
  expect([onStop, row].map((spy) => spy.mock.calls.length)).toEqual([1, 0]);

  answer(false);
  await expect.element(busy).toHaveTextContent('Stop');
});

import { isFocusLost } from '../../app/isFocusLost';
import { focusShell } from '../../workspace/shells/focusShell';
import { openWithoutFocus } from '../../workspace/terminal/focusClaim';

/** What an act shows is drawn by then. */
const DRAWN_MS = 250;

/** Does an act of the assistant, and leaves the keyboard where the user is typing. */
export async function leaveKeyboard<Answer>(act: () => Promise<Answer>): Promise<Answer> {
  const stop = openWithoutFocus();
  try {
    return await act();
  } finally {
    setTimeout(() => {
      stop();
      // The act has covered what had the focus.
      if (isFocusLost()) focusShell();
    }, DRAWN_MS);
  }
}

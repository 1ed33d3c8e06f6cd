/*
 * Draws the two kinds of request that arrive as window events, each held by its own
 * `usePageRequest`, so a question can appear while the file dialog is open. Answers go back
 * through the hook, which removes the dialog, except that a `go` leaves the file dialog up for its
 * next listing.
 */
import { useRef } from 'react';
import { Button } from '../controls/Button';
import { Dialog } from '../controls/Dialog';
import { FileDialog } from './FileDialog';
import { usePageRequest } from './usePageRequest';

/** The dialogs that a desktop would show, in our look. A page holds one. */
export function PageDialogs() {
  // Another folder brings the next listing into the same dialog.
  const files = usePageRequest('brenvik:files', (choice) => !choice || 'names' in choice);
  const question = usePageRequest('brenvik:question');
  // The button to focus: `cancel` for a dangerous question, else index 0. Indexes are given before
  // the buttons are reversed, so "Open" of "Open, No" stands last and still answers 0.
  const first = useRef<HTMLButtonElement>(null);
  return (
    <>
      {files && <FileDialog listing={files.request} onChoose={files.answer} />}
      {question && (
        <Dialog
          open
          onClose={() => question.answer(question.request.cancel)}
          title={question.request.title}
          description={question.request.message}
          className="dialog-question"
          initialFocus={first}
          actions={question.request.buttons
            .map((label, index) => (
              <Button
                key={label}
                ref={
                  index === (question.request.danger ? question.request.cancel : 0)
                    ? first
                    : undefined
                }
                kind={index > 0 ? 'plain' : question.request.danger ? 'danger' : 'primary'}
                onClick={() => question.answer(index)}
              >
                {label}
              </Button>
            ))
            .reverse()}
        >
          {question.request.detail && <p className="soft">{question.request.detail}</p>}
        </Dialog>
      )}
    </>
  );
}

import type { PageRequestDetail, Question } from '@brenvik/shared-types';

interface Confirmation {
  /** The question: "Remove Maya?" */
  readonly title: string;
  /** What happens, and what does not: "They leave every project's team." */
  readonly message: string;
  /** The verb of the question: "Remove". */
  readonly action: string;
}

/**
 * Asks before something is lost, for code that is no component. False when the user says no, and in a page that shows
 * no dialogs. A component takes `Confirm`.
 */
export function askToConfirm({ title, message, action }: Confirmation): Promise<boolean> {
  const request: Question = {
    title,
    message,
    buttons: [action, 'Cancel'],
    cancel: 1,
    danger: true,
  };
  return new Promise((answer) => {
    const detail: PageRequestDetail<'brenvik:question'> = {
      request,
      answer: (chosen) => answer(chosen === 0),
    };
    const event = new CustomEvent('brenvik:question', { detail, cancelable: true });
    // Whoever shows the question takes the event.
    if (window.dispatchEvent(event)) answer(false);
  });
}

/*
 * Takes a written reply to one inbox report and hands it to hqActions.replyToReport. The text, the
 * sending state and the check whether it may be sent come from useSending, and both the button and
 * the keyboard end in its submit.
 */
import type { InboxItem } from '@brenvik/shared-types';
import { Button } from '../../app/controls/Button';
import { TextArea } from '../../app/controls/TextArea';
import { hqActions } from '../store/hqActions';
import './inboxForms.css';
import { useSending } from '../controls/useSending';

interface ReportReplyFormProps {
  report: InboxItem;
  compact?: boolean;
}

/** More work for whoever wrote the report, or a message where there was no task. */
export function ReportReplyForm({ report, compact }: ReportReplyFormProps) {
  const { text, setText, isSending, canSend, submit } = useSending(report.id, (reply) =>
    hqActions.replyToReport(report, reply),
  );
  // Needs both a project and a task. It changes only the wording of the form: the same action is
  // called either way.
  const isFollowUp = Boolean(report.projectId && report.task);
  return (
    <form
      className="inbox-form"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        void submit();
      }}
    >
      <TextArea
        label="Reply"
        labelHidden
        dir="auto"
        rows={compact ? 2 : 3}
        placeholder={
          isFollowUp
            ? 'Tell them what to do next — e.g. “use the 3-minute Shopify video”'
            : 'Reply to them'
        }
        value={text}
        onChange={setText}
        onKeyDown={(event) => {
          // Enter alone stays a line break, since replies may have several lines.
          if (event.key === 'Enter' && (event.metaKey || event.ctrlKey)) void submit();
        }}
      />
      <div className="inbox-buttons">
        <Button type="submit" disabled={!canSend} busy={isSending && 'Sending…'}>
          {isFollowUp ? 'Send back to them' : 'Reply'}
        </Button>
      </div>
    </form>
  );
}

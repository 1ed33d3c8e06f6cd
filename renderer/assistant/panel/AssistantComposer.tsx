/*
 * The foot of the assistant's panel, where the user types, pastes and runs the voice call. The
 * draft text lives here, while the attachments belong to the caller and change only through
 * onAttach and onDetach. Enter and the send button both end in send, which passes the trimmed text
 * to onAsk. The state of the call comes from the voiceCall store, and its fast levels are read
 * only in CallBand. Which buttons stand at the end depends on whether there is something to send.
 */
import type { AssistantAttachment } from '@brenvik/shared-types';
import { MicOff, VolumeX } from 'lucide-react';
import { type ClipboardEvent, type KeyboardEvent, type RefObject, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { IconButton } from '../../app/controls/IconButton';
import { useStore, useStorePart } from '../../app/store';
import { toggleCall, toggleMicrophone, toggleSpeaker, voiceCall } from '../voice/voiceCall';
import type { AssistantChat } from './assistantChat';
import { VOICE_PHASE_LABELS } from './assistantWords';
import { attachedFiles, attachmentKey, attachmentName, pastedText } from './attachments';
import { VoiceBand } from './VoiceBand';

interface AssistantComposerProps {
  chat: AssistantChat;
  projectPath: string;
  attachments: readonly AssistantAttachment[];
  /**
   * Made by the caller and tied to the text field here, so the caller can reach the element.
   */
  field: RefObject<HTMLTextAreaElement | null>;
  onAttach: (added: readonly AssistantAttachment[]) => void;
  onDetach: (gone: AssistantAttachment) => void;
  /**
   * Gets trimmed text, which is empty when only attachments are sent.
   */
  onAsk: (question: string) => void;
}

export function AssistantComposer(props: AssistantComposerProps) {
  const { chat, projectPath, attachments, field, onAttach, onDetach, onAsk } = props;
  const [text, setText] = useState('');
  const isRunning = useStorePart(chat.copy, ({ running }) => running);
  // Each value is picked on its own and the levels are left out, so that a new level does not draw
  // the whole composer again.
  const isActive = useStorePart(voiceCall, ({ voice }) => voice.active);
  const phase = useStorePart(voiceCall, ({ voice }) => voice.phase);
  const isMuted = useStorePart(voiceCall, ({ muted }) => muted);
  const isMicMuted = useStorePart(voiceCall, ({ micMuted }) => micMuted);
  // Spaces alone are nothing to send, but an attachment without text is enough.
  const canSend = text.trim() !== '' || attachments.length > 0;

  function send() {
    // Enter arrives here also when no send button is shown.
    if (!canSend) return;
    // Clears only the draft. The attachments are left to the caller.
    setText('');
    onAsk(text.trim());
  }
  function onKeyDown(event: KeyboardEvent) {
    // With an input method, Enter takes the word that is offered.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    // Also for a held key, which would otherwise fill the field with line breaks.
    event.preventDefault();
    // A key that is still held down was pressed for something else.
    if (!event.repeat) send();
  }
  function onPaste(event: ClipboardEvent) {
    // Files win over text in the same clipboard. If pastedText returns nothing either, the browser
    // pastes into the field as usual.
    const files = attachedFiles(event.clipboardData);
    const pasted = files ? undefined : pastedText(event.clipboardData.getData('text/plain'));
    if (!files && !pasted) return;
    // Must happen before the files are awaited: once the handler has returned, the browser has
    // already pasted.
    event.preventDefault();
    if (pasted) onAttach([pasted]);
    void files?.then(onAttach);
  }

  // Outside a call it invites, within one it names the phase, and a muted microphone outweighs the
  // phase.
  const placeholder = !isActive
    ? 'Ask, or press the mic and talk'
    : isMicMuted
      ? 'Muted'
      : VOICE_PHASE_LABELS[phase];
  return (
    <footer className="assistant-foot">
      <div className="assistant-composer">
        {isActive && <CallBand />}
        {attachments.length > 0 && (
          <ul className="assistant-attached" aria-label="Attached">
            {attachments.map((attachment) => (
              <li className="chip" key={attachmentKey(attachment)}>
                <span className="faint">{attachment.kind}</span>
                <span className="cut" title={attachment.path || attachment.text}>
                  {attachmentName(attachment)}
                </span>
                <IconButton
                  icon="close"
                  small
                  label={`Remove ${attachmentName(attachment)}`}
                  onClick={() => onDetach(attachment)}
                />
              </li>
            ))}
          </ul>
        )}
        <IconButton
          icon={isActive && isMicMuted ? MicOff : 'mic'}
          className="assistant-mic"
          data-tone={isActive ? (isMicMuted ? 'danger' : 'success') : undefined}
          label={
            !isActive
              ? 'Start talking'
              : isMicMuted
                ? 'Unmute the microphone'
                : 'Mute the microphone'
          }
          onClick={() => (isActive ? toggleMicrophone() : void toggleCall(projectPath))}
        />
        <textarea
          ref={field}
          dir="auto"
          rows={1}
          aria-label="Ask the assistant"
          value={text}
          {...{ placeholder, onKeyDown, onPaste }}
          onChange={({ target }) => setText(target.value)}
        />
        {canSend ? (
          <IconButton
            icon="arrow-up"
            kind="primary"
            label={isRunning ? 'Add this to what it is doing' : 'Send'}
            tip={isRunning ? 'It is working — this gets added to the task' : 'Send'}
            onClick={send}
          />
        ) : (
          <>
            {isRunning && (
              <IconButton
                icon="stop"
                kind="plain"
                label="Stop"
                tip="Stop — what it has already said stays in the conversation"
                onClick={chat.cancel}
              />
            )}
            {isActive && (
              <>
                <IconButton
                  icon={isMuted ? VolumeX : 'sound'}
                  label={isMuted ? 'Unmute the answer' : 'Mute the answer'}
                  onClick={toggleSpeaker}
                />
                <Button title="End the voice session" onClick={() => void toggleCall(projectPath)}>
                  End
                </Button>
              </>
            )}
          </>
        )}
      </div>
    </footer>
  );
}

/** Draws itself with every level, and nothing else does. */
function CallBand() {
  // Takes the whole store, levels included, which is why it is a component of its own. While the
  // assistant speaks the band shows the loudness of the answer, otherwise that of the microphone.
  const { voice, level, speechLevel, micMuted } = useStore(voiceCall);
  return (
    <VoiceBand
      phase={voice.phase}
      level={voice.phase === 'speaking' ? speechLevel : level}
      active={voice.active}
      muted={micMuted}
    />
  );
}

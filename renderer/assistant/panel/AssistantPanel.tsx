/*
 * Holds what the parts of the panel share: a chat made for this mount, the tool activity, the
 * attachments that wait for the next question, and the focus of the text field. A question from
 * the composer goes through `ask`, which takes the attachments along and may tell a running call.
 * A suggestion from the stream goes straight to the chat. Drops are handled at the root, so a file
 * can land anywhere on the panel.
 */
import type { AssistantAttachment, VoicePhase } from '@brenvik/shared-types';
import { type DragEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import { bridge } from '../../app/bridge';
import { Dot } from '../../app/controls/Dot';
import { IconButton } from '../../app/controls/IconButton';
import type { Tone } from '../../app/controls/tone';
import { useStorePart } from '../../app/store';
import { forgetLastCall, voiceCall } from '../voice/voiceCall';
import { AssistantComposer } from './AssistantComposer';
import './AssistantPanel.css';
import { AssistantStream } from './AssistantStream';
import { createAssistantChat } from './assistantChat';
import { VOICE_PHASE_LABELS } from './assistantWords';
import { addAttachments, attachedFiles, droppedText, spokenHandOver } from './attachments';
import { StatusStrip } from './StatusStrip';
import { useAssistantActivity } from './useAssistantFacts';

export interface AssistantPanelProps {
  projectPath: string;
  onClose: () => void;
}

/** The conversation with the assistant, what it wants to do, and what happens in the workspace. */
export function AssistantPanel({ projectPath, onClose }: AssistantPanelProps) {
  // The function is handed over, not called, so React makes one chat for the life of the panel and
  // not one for each render.
  const [chat] = useState(createAssistantChat);
  // What `start` returns stops the chat again, and the effect passes it on as its cleanup.
  useEffect(() => chat.start(), [chat]);
  const activity = useAssistantActivity();
  const isEmpty = useStorePart(chat.copy, ({ messages }) => messages.length === 0);
  // As an effect event it can be left out of the dependencies, so the effect below runs when the
  // list becomes empty or filled, not when `clear` is a new function.
  const forgetTools = useEffectEvent(activity.clear);
  useEffect(() => {
    // Another window may have cleared the conversation.
    if (isEmpty) forgetTools();
  }, [isEmpty]);
  const [hasEvents, setHasEvents] = useState(false);
  const [attachments, setAttachments] = useState<readonly AssistantAttachment[]>([]);
  const [isDropping, setDropping] = useState(false);
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => field.current?.focus(), []);

  // Dropped files arrive later through a promise. The updater adds them to the list as it is then,
  // where the list of this render would lose what was attached in between.
  const attach = (added: readonly AssistantAttachment[]) =>
    setAttachments((held) => addAttachments(held, added));

  function ask(question: string) {
    forgetLastCall();
    // This only schedules a change: `attachments` keeps the list of this render, so the lines
    // below still send what was attached.
    setAttachments([]);
    void chat.ask(question, projectPath, attachments);
    // The call hears of a question only when something is handed over with it. The store is read
    // at this moment, without subscribing the panel to it.
    if (attachments.length > 0 && voiceCall.snapshot().voice.active)
      bridge.assistant?.voiceText?.(spokenHandOver(attachments, question));
  }
  function onDragOver(event: DragEvent) {
    if (!event.dataTransfer.types.includes('Files')) return;
    // Cancelling this event is how an element tells the browser that it accepts the drop.
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
    setDropping(true);
  }
  function onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
    // The event also comes when the pointer moves onto a child. `relatedTarget` is the element
    // entered, and null outside the window, so the mark goes only when the panel is really left.
    if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget)))
      setDropping(false);
  }
  function onDrop(event: DragEvent) {
    setDropping(false);
    const { dataTransfer } = event;
    // Both readings happen before anything is awaited, since the browser empties the transfer once
    // the event is over.
    const files = attachedFiles(dataTransfer);
    const text = dataTransfer.getData('text/uri-list') || dataTransfer.getData('text/plain');
    // Nothing usable was dropped, so the browser keeps its own handling.
    if (!files && !text) return;
    event.preventDefault();
    // Files win: a drag that carries both files and text attaches the files alone.
    const link = files ? undefined : droppedText(text);
    if (link) attach([link]);
    void files?.then(attach);
  }

  return (
    <div
      className="assistant"
      data-dropping={isDropping || undefined}
      {...{ onDragOver, onDragLeave, onDrop }}
    >
      <header className="assistant-head">
        <CallPhase />
        <IconButton
          icon="list"
          small
          label={hasEvents ? 'Hide workspace events' : 'Show workspace events'}
          pressed={hasEvents}
          onClick={() => setHasEvents(!hasEvents)}
        />
        <IconButton
          icon="trash"
          small
          label="Clear the conversation"
          onClick={() => {
            // Three places hold what is shown. The activity is cleared here as well, because the
            // effect above stays quiet when the list of messages was empty already.
            forgetLastCall();
            chat.clear();
            activity.clear();
          }}
        />
        <IconButton
          icon="close"
          small
          label="Close assistant"
          tip="Close"
          keys="⇧⌘A"
          onClick={onClose}
        />
      </header>
      <StatusStrip projectPath={projectPath} />
      <AssistantStream
        {...{ chat, hasEvents }}
        tools={activity.items}
        onAsk={(question) => {
          // No attachments are passed, so those waiting in the composer stay there. The suggestion
          // buttons go once there is a message, so the focus is moved to the field.
          void chat.ask(question, projectPath);
          field.current?.focus();
        }}
        onFocusLost={() => field.current?.focus()}
      />
      <AssistantComposer
        {...{ chat, projectPath, attachments, field }}
        onAttach={attach}
        onDetach={(gone) => setAttachments((held) => held.filter((one) => one !== gone))}
        onAsk={ask}
      />
    </div>
  );
}

const PHASE_TONES: Readonly<Record<VoicePhase, Tone | undefined>> = {
  idle: undefined,
  listening: 'success',
  transcribing: 'warn',
  thinking: 'warn',
  working: 'warn',
  speaking: 'accent',
};

/**
 * Outside a call the phase counts as idle, whatever the store still holds. The store is read here
 * and not in the panel, so a change of phase redraws this heading alone.
 */
function CallPhase() {
  const isActive = useStorePart(voiceCall, ({ voice }) => voice.active);
  const phase = useStorePart(voiceCall, ({ voice }) => (voice.active ? voice.phase : 'idle'));
  return (
    <>
      <span className="assistant-phase" data-phase={phase}>
        <Dot tone={PHASE_TONES[phase]} live={phase !== 'idle'} />
      </span>
      <h2>Assistant</h2>
      <span className="label" role="status">
        {isActive && VOICE_PHASE_LABELS[phase]}
      </span>
    </>
  );
}

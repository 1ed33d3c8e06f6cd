import { messageOf, type VoicePhase, type VoiceState } from '@brenvik/shared-types';
import type { HostToolAnswer } from '../../agents/hostTool';
import type { Conversation, ConversationTool } from '../conversation';
import { LiveLine } from './liveLine';
import type { LiveEvent, ToolCall } from './liveMessages';
import { liveSetup } from './liveSetup';
import { SpokenAnswer } from './spokenAnswer';

interface CallParts {
  readonly address: string;
  readonly model: string;
  readonly key: () => string;
  readonly voiceName: string;
  readonly conversation: Conversation;
  readonly projectPath: string | undefined;
  readonly tell: (state: VoiceState) => void;
  /** Plays a piece of the answer. */
  readonly speak: (audio: string) => void;
  /** Drops what has not been played yet. */
  readonly hush: () => void;
}

/** When the service does not tell it, the user has finished after such a pause. */
const PAUSE_MS = 700;
/** Far more than anybody says, hears or asks for at a time. A service that goes on would fill the memory. */
const MOST_LETTERS = 100_000;
const MOST_UNHEARD_MS = 600_000;
const MOST_TOOLS = 100;
const TOO_MUCH = 'The speech service has sent far too much, so the call was ended.';
/** Now and then the service hears a question and does not answer it. */
const UNANSWERED_MS = 10_000;

const SPOKEN = [
  'This talk is spoken: the user hears you, and you hear them. What was said of Markdown does not hold here.',
  'Answer in one to three short sentences, in their language, as one talks to a colleague. Make no lists. Do not read out code, long paths or addresses: name the thing, and say what matters about it.',
  'Before you use a tool that takes time, say in a few words what you are going to do.',
].join('\n');

/** One spoken conversation, from the yes of the speech service to its end. */
export class VoiceCall {
  readonly #parts: CallParts;
  readonly #line: LiveLine;
  #state: VoiceState = { active: false, phase: 'idle' };
  /** What the user has said since it was noted last. */
  #heard = '';
  #answer = new SpokenAnswer();
  /** How much was said in this turn, by both. */
  #letters = 0;
  #isAnswering = false;
  /** The page has all speech of this answer. */
  #isAllSaid = false;
  /**
   * "hushed": the user speaks over the answer, which the service has not noticed yet.
   * "cut": the service has noticed, and ends the turn next.
   */
  #turn: 'whole' | 'hushed' | 'cut' = 'whole';
  /** Tools at work. Proposals wait for the user, who may go on talking. */
  readonly #running = new Map<string, { readonly stop: AbortController; isProposed: boolean }>();
  /** What the model is told when nobody speaks. */
  readonly #news: string[] = [];
  /** What the service would forget if the connection was lost now. */
  #unsaved: string[] = [];
  #hasAskedAgain = false;
  #timer: NodeJS.Timeout | undefined;
  #isOver = false;
  #instructions: string | undefined;

  constructor(parts: CallParts) {
    this.#parts = parts;
    this.#line = new LiveLine({
      ...{ address: parts.address, key: parts.key },
      setup: (handle) => this.#setup(handle),
      hear: (event) => this.#hear(event),
      isQuiet: () => this.#isQuiet(),
      restored: () => this.#goOn(),
      lost: (reason) => this.end(reason),
    });
  }

  get state(): VoiceState {
    return this.#state;
  }

  /** Answers whether the user can speak now. */
  async begin(): Promise<VoiceState> {
    const fault = await this.#line.open();
    if (fault) this.end(fault.text);
    else if (!this.#isOver) this.#show('listening');
    return this.#state;
  }

  end(error?: string): void {
    if (this.#isOver) return;
    this.#isOver = true;
    clearTimeout(this.#timer);
    this.#line.close();
    for (const { stop } of this.#running.values()) stop.abort();
    this.#running.clear();
    this.#noteTurn(this.#answer.played());
    this.#state = { active: false, phase: 'idle', ...(error && { error }) };
    this.#parts.tell(this.#state);
  }

  hearMicrophone(base64: string): void {
    this.#line.sendSound(base64);
  }

  /** The user speaks over the answer. The microphone goes on, so the service notices by itself. */
  bargeIn(): void {
    if (!this.#isAnswering || this.#turn !== 'whole') return;
    this.#turn = 'hushed';
    this.#noteTurn(this.#answer.played());
    this.#show('listening');
  }

  /** Something written, as if the user had said it. */
  write(text: string): void {
    if (!this.#line.connection) {
      this.#news.push(text);
      return;
    }
    this.#unsaved.push(text);
    this.#send(text, true);
    this.#think();
  }

  #send(text: string, turnComplete: boolean): void {
    const turns = [{ role: 'user', parts: [{ text }] }];
    this.#line.connection?.send({ clientContent: { turns, turnComplete } });
  }

  /** Something has happened that the user should hear about. */
  mention(text: string): void {
    this.#news.push(text);
    this.#tellNews();
  }

  async #setup(handle: string | undefined): Promise<object> {
    const { conversation, projectPath, model, voiceName } = this.#parts;
    // A talk that is resumed has to be set up as before. A new one is told what was said in the old one.
    if (!handle || !this.#instructions) {
      this.#instructions = `${await conversation.instructions(projectPath)}\n\n${SPOKEN}`;
    }
    const instructions = this.#instructions;
    const tools = conversation.tools(projectPath);
    return liveSetup({ model, voiceName, instructions, tools, handle });
  }

  #show(phase: VoicePhase) {
    const transcript = this.#heard.trim();
    const { active, phase: shown, transcript: told = '' } = this.#state;
    if (active && phase === shown && transcript === told) return;
    this.#state = { active: true, phase, ...(transcript && { transcript }) };
    this.#parts.tell(this.#state);
  }

  #hear(event: LiveEvent) {
    if ('text' in event) this.#letters += event.text.length;
    if (this.#letters > MOST_LETTERS || this.#answer.unheardMs() > MOST_UNHEARD_MS) {
      return this.end(TOO_MUCH);
    }
    switch (event.kind) {
      case 'handle':
        this.#unsaved = [];
        return;
      case 'speech':
        return this.#speak(event.audio);
      case 'said':
        if (this.#turn === 'whole') this.#answer.add(event.text);
        return;
      case 'allSaid':
        this.#isAllSaid = true;
        return;
      case 'heard':
        this.#heard += event.text;
        // Late pieces belong to the question that is being answered.
        if (this.#isAnswering && this.#turn === 'whole') return this.#show(this.#state.phase);
        this.#show('transcribing');
        return this.#after(PAUSE_MS, () => this.#think());
      case 'pause':
        return this.#think();
      case 'interrupted':
        return this.#cutShort();
      case 'turnEnd':
        return this.#endTurn();
      case 'calls':
        return this.#work(event.calls);
      case 'cancelled':
        for (const id of event.ids) {
          this.#running.get(id)?.stop.abort();
          this.#running.delete(id);
        }
    }
  }

  #speak(audio: string) {
    if (this.#turn === 'hushed') return;
    this.#parts.speak(audio);
    clearTimeout(this.#timer);
    this.#turn = 'whole';
    this.#isAnswering = true;
    this.#isAllSaid = false;
    this.#hasAskedAgain = false;
    this.#answer.hear(audio);
    this.#show('speaking');
  }

  /** Speech arrives faster than it plays, so the page may still have all of it. */
  #cutShort() {
    this.#parts.hush();
    if (this.#turn === 'whole') this.#noteTurn(this.#answer.played());
    this.#turn = 'cut';
    this.#isAnswering = false;
    this.#show(this.#heard ? 'transcribing' : 'listening');
  }

  #endTurn() {
    if (this.#turn === 'whole') this.#noteTurn(this.#answer.all());
    this.#turn = 'whole';
    this.#isAnswering = false;
    // The user is already saying something else.
    if (this.#heard) return;
    this.#rest();
  }

  #rest() {
    clearTimeout(this.#timer);
    const isWorking = [...this.#running.values()].some(({ isProposed }) => !isProposed);
    this.#show(isWorking ? 'working' : 'listening');
    this.#tellNews();
    this.#line.renewWhenDue();
  }

  #isQuiet(): boolean {
    return this.#state.phase === 'listening' && !this.#isAnswering && this.#running.size === 0;
  }

  #after(ms: number, act: () => void): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(act, ms);
  }

  #think() {
    if (this.#isAnswering && this.#turn === 'whole') return;
    this.#show('thinking');
    this.#after(UNANSWERED_MS, () => {
      if (this.#hasAskedAgain) return this.#rest();
      this.#hasAskedAgain = true;
      this.#line.renew();
    });
  }

  /** What was said becomes part of the conversation. */
  #noteTurn(answer: string): void {
    const heard = this.#heard.trim();
    this.#heard = '';
    this.#letters = 0;
    this.#answer = new SpokenAnswer();
    if (heard) this.#unsaved.push(`The user said: ${heard}`);
    if (answer) this.#unsaved.push(`You said: ${answer}`);
    try {
      if (heard) this.#parts.conversation.note('user', heard);
      if (answer) this.#parts.conversation.note('assistant', answer);
    } catch (error) {
      // The disk may be full. The talk goes on.
      console.warn(`[voice] ${messageOf(error)}`);
    }
  }

  #work(calls: readonly ToolCall[]): void {
    if (this.#running.size + calls.length > MOST_TOOLS) {
      this.end(TOO_MUCH);
      return;
    }
    clearTimeout(this.#timer);
    // In the conversation, the question stands before what the tools do.
    this.#noteTurn(this.#answer.all());
    this.#isAnswering = false;
    this.#show('working');
    const tools = this.#parts.conversation.tools(this.#parts.projectPath);
    for (const call of calls) {
      void this.#use(
        call,
        tools.find(({ name }) => name === call.name),
      );
    }
  }

  async #use({ id, name, args }: ToolCall, tool: ConversationTool | undefined): Promise<void> {
    const stop = new AbortController();
    const { connection } = this.#line;
    this.#running.set(id, { stop, isProposed: tool?.isProposed ?? false });
    const { text, isError, picture } = await (
      tool?.run(args, stop.signal) ?? Promise.reject(new Error(`There is no tool "${name}".`))
    ).catch((error: unknown): HostToolAnswer => ({ text: messageOf(error), isError: true }));
    // The service no longer wants the result of a call that it has cancelled.
    if (!this.#running.delete(id)) return;
    const told = `The tool "${name}", which you have called, has answered:\n${text}`;

    if (connection && connection === this.#line.connection) {
      if (picture) {
        const video = { data: picture.base64, mimeType: picture.mimeType };
        connection.send({ realtimeInput: { video } });
      }
      const response = isError ? { error: text } : { output: text };
      connection.send({ toolResponse: { functionResponses: [{ id, name, response }] } });
      this.#unsaved.push(told);
    } else this.#news.push(told);
    if (this.#running.size > 0 || !['working', 'listening'].includes(this.#state.phase)) return;
    if (this.#news.length > 0) this.#rest();
    else this.#think();
  }

  #tellNews(): void {
    if (this.#news.length === 0 || !this.#isQuiet() || !this.#line.connection) return;
    this.write(this.#news.splice(0).join('\n\n'));
  }

  /** Another connection stands. The service knows the talk as it was at the end of an earlier answer. */
  #goOn() {
    const isUnfinished = this.#isAnswering ? !this.#isAllSaid : this.#state.phase !== 'listening';
    this.#isAnswering = false;
    this.#turn = 'whole';
    const said = this.#answer.all();
    this.#noteTurn(said && isUnfinished ? `${said} …` : said);
    if (this.#unsaved.length > 0) {
      const told = [
        'The connection was lost for a moment. This was said last:',
        ...this.#unsaved,
        ...(this.#running.size > 0 ? ['You will be told what your tools answer.'] : []),
        'Go on from there. Do not greet, and do not mention the connection.',
      ];
      this.#send(told.join('\n'), isUnfinished);
    }
    if (this.#unsaved.length > 0 && isUnfinished) this.#think();
    else this.#rest();
  }
}

import type { Fields } from '@brenvik/shared-types';
import type { Picture } from '../desktopServices';

/** A field of a tool's input, as a JSON schema. */
export interface InputField {
  readonly type: 'string' | 'number' | 'boolean' | 'array' | 'object';
  readonly description?: string;
  readonly enum?: readonly string[];
  readonly items?: InputField;
  readonly properties?: Readonly<Record<string, InputField>>;
  readonly required?: readonly string[];
}

/** What the model reads. */
export interface HostToolAnswer {
  readonly text: string;
  readonly picture?: Picture;
  /** The model should try something else. */
  readonly isError?: true;
}

/** A tool of ours that runs in this process. Models use it without a question. */
export interface HostTool {
  /** "look_at_page" */
  readonly name: string;
  readonly description: string;
  readonly input: Readonly<Record<string, InputField>>;
  readonly required?: readonly string[];
  /** What it throws is told to the model. The input is outside text. */
  readonly run: (input: Fields, signal: AbortSignal) => Promise<HostToolAnswer>;
}

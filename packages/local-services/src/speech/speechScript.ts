/** What can befall a call. Within an answer it happens half-way through the speech. */
export interface CallIncident {
  /** As if the user had spoken over the answer. */
  readonly interrupted?: boolean;
  /** "5s": the service says that it will close the connection, and does. */
  readonly goAway?: string;
  readonly close?: readonly [code: number, reason: string];
  /** The connection is lost without a word. */
  readonly cut?: boolean;
}

/** One answer in a live call. With tools, the next answer follows once every result is in. */
export interface SpokenAnswer extends CallIncident {
  /** What the service has understood of the user. */
  readonly heard?: string;
  readonly say?: string;
  /** How long it thinks, in milliseconds. */
  readonly delay?: number;
  readonly tools?: readonly { readonly name: string; readonly args?: object }[];
  /** How many times this answer is given. */
  readonly times?: number;
}

/** The answer to a recorded clip. */
export type ClipAnswer =
  | string
  | {
      readonly text?: string;
      readonly delay?: number;
      /** "SAFETY" */
      readonly blocked?: string;
      /** "MAX_TOKENS": thinking has used up the answer. */
      readonly finish?: string;
      readonly status?: number;
      readonly message?: string;
    };

/** What the model of a live call has before it answers. */
export interface SpokenTurn {
  /** What the user has written. Nobody here understands speech. */
  readonly text: string;
  /** The names of the tools it may use. */
  readonly tools: readonly string[];
  /** The results of the tools it has just used. */
  readonly results: readonly unknown[];
}

export interface SpeechScript {
  /** Every other key is refused. */
  readonly key?: string;
  /** One for each turn of the user, in this order. */
  readonly answers?: readonly SpokenAnswer[] | ((turn: SpokenTurn) => SpokenAnswer);
  readonly clips?: readonly ClipAnswer[];
  /** A slow or refused start of a call. A status refuses the connection itself. */
  readonly setup?: {
    readonly delay?: number;
    readonly status?: number;
    readonly close?: readonly [code: number, reason: string];
  };
  /** Tells when the user starts and stops speaking. */
  readonly activity?: boolean;
  /** Does not wait until its speech has been played. */
  readonly hurry?: boolean;
  /** Speaks real words where `espeak-ng` is installed. Otherwise each syllable is a hum. */
  readonly words?: boolean;
}

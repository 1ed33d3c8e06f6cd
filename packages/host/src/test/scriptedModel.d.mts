export interface ScriptedAnswer {
  readonly text?: string;
  readonly thinking?: string;
  /** OpenRouter's form of thoughts. */
  readonly reasoningDetails?: readonly object[];
  readonly tools?: readonly { readonly name: string; readonly input: unknown }[];
  readonly delay?: number;
  readonly cut?: boolean;
  readonly times?: number;
  readonly when?: string;
  readonly status?: number;
  readonly error?: object;
}
export interface ReceivedRequest {
  readonly path: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: Readonly<Record<string, unknown>>;
}
export function startScriptedModel(
  script: readonly ScriptedAnswer[] | ((body: ReceivedRequest['body']) => ScriptedAnswer),
  port?: number,
): Promise<{
  readonly url: string;
  readonly requests: readonly ReceivedRequest[];
  readonly close: () => void;
}>;

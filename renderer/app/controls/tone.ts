/** What a colour means; the styles read it from `data-tone`. */
export type Tone = 'success' | 'warn' | 'danger' | 'info' | 'accent';

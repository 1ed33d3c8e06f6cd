/** Keeps what belongs to an amount in dollars. Many people write "5,50". */
export const priceTyped = (text: string) => text.replaceAll(',', '.').replace(/[^\d.]/g, '');

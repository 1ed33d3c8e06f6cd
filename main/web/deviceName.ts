/** Many browsers and systems also name the one they stand in for, so the special ones come first. */
const BROWSERS = {
  Firefox: 'Firefox',
  Edg: 'Edge',
  OPR: 'Opera',
  Chrome: 'Chrome',
  Safari: 'Safari',
};
const SYSTEMS = {
  Android: 'Android',
  iPhone: 'iPhone',
  iPad: 'iPad',
  Windows: 'Windows',
  'Mac OS X': 'Mac',
  Linux: 'Linux',
};

/** "Firefox on Android": how the owner finds this browser in the list of connected devices. */
export function deviceName({ userAgent } = navigator): string {
  const nameIn = (names: Readonly<Record<string, string>>) =>
    Object.entries(names).find(([sign]) => userAgent.includes(sign))?.[1];
  const system = nameIn(SYSTEMS);
  const browser = nameIn(BROWSERS) ?? 'A browser';
  return system ? `${browser} on ${system}` : browser;
}

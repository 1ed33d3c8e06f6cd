import { expect, test } from 'vitest';
import { previewEntrance } from './previewVisit';

const account = {
  computers: async () => [{ hostId: 'desk', name: 'Desk', code: 'abcdefghij' }],
  passForPreview: async () => 'pas_1',
};
const own = 'https://preview-abcdefghij-5173.brenvik.example';

// The row in capitals passes because URL lowers protocol and host before the pattern sees them.
test.each([
  [`${own}/beds?x=1`, `${own}/.brenvik/enter?pass=pas_1&to=%2Fbeds%3Fx%3D1`],
  [`${own.toUpperCase()}/`, `${own}/.brenvik/enter?pass=pas_1&to=%2F`],
  ['https://preview-zzzzzzzzzz-5173.brenvik.example/', undefined],
  ['https://preview-abcdefghij-5173.evil.example/', undefined],
  ['https://preview-abcdefghij-5173.brenvik.example.evil.example/', undefined],
  ['http://preview-abcdefghij-5173.brenvik.example/', undefined],
  ['javascript:alert(1)', undefined],
  ['', undefined],
])('a browser that comes from "%s" is sent to "%s"', async (asked, entrance) => {
  expect(await previewEntrance(asked, 'https://brenvik.example', account)).toBe(entrance);
});

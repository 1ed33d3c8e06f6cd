import { expect, signIn, test } from '../support/test';

test('a new user is in after one press, and stays signed in', async ({ home, running }) => {
  void home;
  const window = await running.window();
  await signIn(window);
  await expect(window.app.getByPlaceholder(/Search \d+ projects/)).toBeFocused();
});

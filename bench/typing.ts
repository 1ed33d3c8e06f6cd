import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Frame, Page } from 'playwright';
import { type Home, startApp, temporaryHome } from '../tests/support/runningApp';
import type { Measurement } from './measure';
import { median } from './support/median';

const ROUNDS = 6;
const KEYS = 25;

/** Of the measured page. */
declare const typing: { readonly times: number[] };

export const paneIn = (app: Frame, title: string) =>
  app.getByRole('group', { name: `${title} pane` });

/** Two shells side by side. The page notes the time from each key to the frame that shows its letter. */
export async function openShells(page: Page, app: Frame): Promise<void> {
  await app.getByRole('button', { name: 'Work on this computer' }).click();
  await app.getByRole('button', { name: 'New shell' }).last().click();
  await paneIn(app, 'Terminal 1').getByText('garden').first().waitFor();
  await page.keyboard.press('Control+Shift+D');
  await paneIn(app, 'Terminal 2').getByText('garden').first().waitFor();
  await paneIn(app, 'Terminal 2').evaluate((pane) => {
    const times: number[] = [];
    const frames = new MessageChannel();
    frames.port1.onmessage = ({ data }) => times.push(performance.now() - data);
    const key = {
      pressedAt: 0,
      /** Called while a frame is made: the message arrives when it is finished. */
      isShown() {
        if (key.pressedAt) frames.port2.postMessage(key.pressedAt);
        key.pressedAt = 0;
      },
    };
    Object.assign(window, { typing: { times } });
    window.addEventListener('keydown', (event) => (key.pressedAt = event.timeStamp), true);
    const rows = pane.querySelector('.xterm-rows') ?? pane;
    const changes = { subtree: true, childList: true, characterData: true };
    new MutationObserver(key.isShown).observe(rows, changes);

    const field = document.createElement('input');
    field.id = 'plain-field';
    field.style.cssText = 'position: fixed; right: 0; bottom: 0; z-index: 1000';
    field.addEventListener('input', () => requestAnimationFrame(key.isShown));
    document.body.append(field);
  });
}

export async function typeKeys(page: Page, app: Frame): Promise<number[]> {
  await app.evaluate(() => typing.times.splice(0));
  for (let key = 0; key < KEYS; key += 1) {
    await page.keyboard.press('x');
    await page.waitForTimeout(60 + Math.random() * 16); // any moment between two frames
  }
  await page.waitForTimeout(300);
  await page.keyboard.press('Control+u');
  return app.evaluate(() => typing.times.splice(0));
}

async function compare(home: Home): Promise<Measurement[]> {
  const project = join(home.folder, 'garden');
  mkdirSync(project);
  const running = await startApp(home, project);
  const { page, app } = await running.window();
  await openShells(page, app);
  const [flooding, typed] = [paneIn(app, 'Terminal 1'), paneIn(app, 'Terminal 2')];

  const times = { field: [] as number[], quiet: [] as number[], flood: [] as number[] };
  for (let round = 0; round < ROUNDS; round += 1) {
    await app.locator('#plain-field').focus();
    times.field.push(...(await typeKeys(page, app)));
    await typed.click();
    times.quiet.push(...(await typeKeys(page, app)));
    await flooding.click();
    await page.keyboard.type('yes\n');
    await typed.click();
    times.flood.push(...(await typeKeys(page, app)));
    await flooding.click();
    await page.keyboard.press('Control+c');
    await page.waitForTimeout(500);
  }
  await running.quit();

  const [field, quiet, flood] = [median(times.field), median(times.quiet), median(times.flood)];
  const ms = (time: number) => `${time.toFixed(1)} ms`;
  return [
    {
      name: 'from a key to its drawn letter in a shell, against a plain text field',
      ratio: quiet / field,
      limit: 1.6,
      detail: `${ms(quiet)}, the field ${ms(field)}`,
    },
    {
      name: 'the same beside a shell that prints without pause, against the quiet key',
      ratio: flood / quiet,
      limit: 1.2,
      detail: `${ms(flood)}, quiet ${ms(quiet)}`,
    },
  ];
}

/** The whole way through the running app: page, desktop process, service, shell, and back to the screen. */
export async function measure(): Promise<Measurement[]> {
  const home = await temporaryHome();
  try {
    return await compare(home);
  } finally {
    await home.remove();
  }
}

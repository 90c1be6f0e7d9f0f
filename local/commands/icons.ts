import { join } from 'node:path';
import { chromium } from 'playwright-core';
import app from '../../app.json' with { type: 'json' };
import { LOGO_CORNER, LOGO_MARK } from '../../src/app/ui/logoMark.ts';
import { ensureBrowser, findBrowser } from '../chromium.ts';
import { ROOT } from '../tools.ts';
import type { Command } from './main.ts';

const ground = (corner: number) =>
  `<rect width="32" height="32" rx="${corner}" fill="${app.expo.android.adaptiveIcon.backgroundColor}"/>`;
const mark = `<path d="${LOGO_MARK}" fill="#fff"/>`;

/** `shown` is the visible part of the drawing: x, y, width and height. `size` is the width in pixels. */
const ICONS = [
  // iPhones round its corners themselves.
  { name: 'icon', shown: '0 0 32 32', size: 1024, drawing: ground(0) + mark },
  // Android puts this icon on the background colour. It may cut off all except a circle of 61% of the width.
  { name: 'adaptive-icon', shown: '-9 -7.5 50 50', size: 432, drawing: mark },
  // Android shows only its outline.
  { name: 'notice-icon', shown: '4 5.5 24 24', size: 96, drawing: mark },
  { name: 'logo', shown: '0 0 32 32', size: 480, drawing: ground(LOGO_CORNER) + mark },
];

/** Draws the app's icons into `assets/`, from the logo that the app shows. */
const icons: Command = async (_args, cleanup) => {
  const { ok, output } = await ensureBrowser();
  if (!ok) throw new Error(output);
  const browser = await chromium.launch({ executablePath: findBrowser() });
  cleanup.defer(() => browser.close());
  const page = await browser.newPage();
  for (const { name, shown, size, drawing } of ICONS) {
    await page.setViewportSize({ width: size, height: size });
    await page.setContent(
      `<body style="margin:0"><svg xmlns="http://www.w3.org/2000/svg" viewBox="${shown}" width="${size}" style="display:block">${drawing}</svg>`,
    );
    await page.screenshot({ path: join(ROOT, 'assets', `${name}.png`), omitBackground: true });
  }
  return 0;
};
export default icons;

import type { SharePdf } from './types';

/** Prints from a frame of its own: `window.print` would print the app. */
export const sharePdf: SharePdf = async (name, html) => {
  const frame = document.createElement('iframe');
  frame.title = name;
  // A hidden frame prints nothing in some browsers.
  frame.style.cssText = 'position: fixed; width: 0; height: 0; border: 0';
  frame.srcdoc = html;
  await new Promise((resolve) => {
    frame.addEventListener('load', resolve, { once: true });
    document.body.append(frame);
  });
  // Not at `afterprint`: iPhones report it with their preview, and draw the page again once a printer is chosen.
  addEventListener('pointerdown', () => frame.remove(), { once: true });
  frame.contentWindow!.print();
  return 'shared';
};

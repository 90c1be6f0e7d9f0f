import { expect, test, vi } from 'vitest';
import { watchKeyboard } from '.';
import type { KeyboardChange } from './types';

test('what covers much of the page is a keyboard; a browser bar and zooming are none', () => {
  const viewport = Object.assign(new EventTarget(), { offsetTop: 0, height: 800, scale: 1 });
  vi.stubGlobal('visualViewport', viewport);
  vi.spyOn(document.documentElement, 'clientHeight', 'get').mockReturnValue(800);
  const changes: KeyboardChange[] = [];
  const stop = watchKeyboard((change) => changes.push(change));
  const see = (part: Partial<typeof viewport>) =>
    Object.assign(viewport, part).dispatchEvent(new Event('resize'));

  see({ height: 744 });
  see({ height: 400, scale: 2 });
  expect(changes).toEqual([]);

  see({ height: 500, scale: 1 });
  see({ height: 460, offsetTop: 20 });
  see({ height: 800, offsetTop: 0 });
  stop();
  see({ height: 500 });
  expect(changes).toEqual([{ phase: 'shown', top: 500 }, { phase: 'moved', top: 480 }, { phase: 'hidden' }]);
});

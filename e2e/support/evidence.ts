import { basename, join } from 'node:path';
import type { BrowserContext } from 'playwright-core';
import type { RunnerTestCase } from 'vitest';
import { ROOT } from '../../local/tools.ts';

/** Leaves a picture and the trace of each phone of a failed test, and names them in its message. */
export async function keepEvidence(contexts: BrowserContext[], test: RunnerTestCase): Promise<void> {
  const [error] = test.result?.errors ?? [];
  if (!error) return;
  const name = `${basename(test.file.name, '.test.ts')} ${test.name}`.replace(/\W+/g, '-');
  for (const [i, context] of contexts.entries()) {
    const path = join('test-results', `${name}-${i + 1}`);
    for (const page of context.pages()) {
      await page.screenshot({ path: join(ROOT, `${path}.png`), animations: 'disabled' });
      const texts = (await page.innerText('body')).split(/\s*\n\s*/);
      error.message += `\nPhone ${i + 1} shows: ${texts.join(' | ').slice(0, 500)}`;
      for (const crash of await page.pageErrors()) error.message += `\nIts app raised ${crash}`;
    }
    await context.tracing.stop({ path: join(ROOT, `${path}.zip`) });
    error.message += `\nSee ${path}.png, or run: npx playwright-core show-trace ${path}.zip`;
  }
}

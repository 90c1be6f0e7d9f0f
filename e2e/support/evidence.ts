import { join } from 'node:path';
import type { BrowserContext } from 'playwright-core';
import type { RunnerTestCase } from 'vitest';
import { ROOT } from '../../local/tools.ts';

/** Leaves a picture and the trace of each phone of a failed test, and names them in its message. */
export async function keepEvidence(contexts: BrowserContext[], test: RunnerTestCase): Promise<void> {
  const [error] = test.result?.errors ?? [];
  if (!error) return;
  const name = `${test.file.name} ${test.name}`.toLowerCase().replace(/[^a-z0-9]+/g, '-');
  for (const [i, context] of contexts.entries()) {
    const path = join('test-results', `${name}-${i + 1}`);
    const [page] = context.pages();
    await page?.screenshot({ path: join(ROOT, `${path}.png`), animations: 'disabled' });
    await context.tracing.stop({ path: join(ROOT, `${path}.zip`) });
    for (const crash of (await page?.pageErrors()) ?? []) error.message += `\nThe app raised ${crash}`;
    error.message += `\nPhone ${i + 1}: ${path}.png, and "npx playwright-core show-trace ${path}.zip"`;
  }
}

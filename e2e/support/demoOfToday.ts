import type { Backend } from '../../local/backend.ts';
import { businesses } from '../../local/demo/businesses.ts';
import { loadDemo } from '../../local/demo/loadDemo.ts';
import { REGIONS } from '../../local/region.ts';
import { prepare, type Content } from '../../tests/support/copies.ts';

let loaded: { days: string; content: Content } | undefined;

/** The demo businesses, to be copied. That is far quicker than loading them, which each process does once a day. */
export async function demoOfToday(): Promise<Content> {
  const now = new Date();
  const days = REGIONS.map((region) =>
    now.toLocaleDateString('en', { timeZone: businesses[region].business.tzid }),
  ).join();
  if (loaded?.days !== days) {
    const load = ({ regions }: Backend) => Promise.all(REGIONS.map((region) => loadDemo(regions[region])));
    loaded = { days, content: await prepare(load) };
  }
  return loaded.content;
}

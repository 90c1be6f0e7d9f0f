import { allRegionKeys } from '../../local/dataDir.ts';
import { buildWebApp } from '../../local/webApp.ts';

/** The journeys share one export of the web app, made anew when its sources changed. */
export default async function setup() {
  const { ok, output } = await buildWebApp(await allRegionKeys());
  if (!ok) throw new Error(`The web app could not be built:\n${output}`);
}

import { Hono } from 'hono';
import { z } from 'zod';
import { regionForCountry } from '../src/core/backend/countries.ts';
import { REGIONS, type Region, type RegionSetup, type Service } from './region.ts';

const Email = z
  .string()
  .trim()
  .toLowerCase()
  .regex(/^[^\0]{1,320}$/);
const SignUp = z.object({ email: Email, country: z.string().trim().max(100) });

/** Tells which region holds the account of an e-mail address, and decides it for new ones. */
export function resolverService(regions: Record<Region, RegionSetup>): Service {
  // One table for all regions, so that an address can't be recorded in two.
  const { db } = regions.AU;
  const configOf = (region: Region) => {
    const { url, keys } = regions[region];
    return { region, url, anonKey: keys.anonKey };
  };

  /** An address that was never confirmed may still start in another region. */
  async function hasAccount(region: Region, email: string, provider?: string): Promise<boolean> {
    const { rowCount } = await regions[region].db.query(
      `select from auth.users
       where email = $1 and email_confirmed_at is not null
         and ($2::text is null or coalesce(raw_app_meta_data ->> 'provider', 'email') = $2)`,
      [email, provider],
    );
    return !!rowCount;
  }

  async function findRegion(email: string): Promise<Region | undefined> {
    const { rows } = await db.query<{ region: Region }>(
      'select region from resolver.sign_ups where email = $1',
      [email],
    );
    const recorded = rows[0]?.region;
    // A sign-up can end in another region than the one recorded before it: the account counts. One made there by a
    // sign-in with Google or Apple doesn't: the app asks here first whether it belongs there.
    for (const region of new Set([recorded ?? 'AU', ...REGIONS])) {
      const provider = region === recorded ? undefined : 'email';
      if (await hasAccount(region, email, provider)) return region;
    }
    return undefined;
  }

  const app = new Hono();

  app.get('/resolve', async (c) => {
    const email = Email.safeParse(c.req.query('email'));
    if (!email.success) return c.json({ message: 'An e-mail address is needed' }, 400);
    const region = await findRegion(email.data);
    return region ? c.json(configOf(region)) : c.json({ message: 'Unknown address' }, 404);
  });

  app.get('/config', (c) => {
    const region = REGIONS.find((code) => code === c.req.query('region')?.toUpperCase());
    return region ? c.json(configOf(region)) : c.json({ message: 'Unknown region' }, 404);
  });

  app.post('/register', async (c) => {
    const signUp = SignUp.safeParse(await c.req.json().catch(() => null));
    if (!signUp.success) return c.json({ message: z.prettifyError(signUp.error) }, 400);
    const { email, country } = signUp.data;
    const known = await findRegion(email);
    if (known) return c.json(configOf(known));
    const region = regionForCountry(country);
    await db.query(
      `insert into resolver.sign_ups (email, region) values ($1, $2)
       on conflict (email) do update set region = excluded.region`,
      [email, region],
    );
    return c.json(configOf(region));
  });

  return async (request) => app.fetch(request);
}

import { abortAfter, pause } from '@/core/net';
import { buildSettings } from '@/core/buildSettings';
import { regionForCountry, REGIONS } from '../../../supabase/functions/_shared/regions';
import { RegionRecord } from './regionRecord';
import { bundledConfig, getBundledRegionConfig, type RegionConfig, RegionUnavailableError } from './state';

// An account lives in one region. The resolver knows which, by e-mail address.

const REQUEST_MS = 5000;
const PAUSE_MS = 300;

type Lookup = { status: 'mapped'; config: RegionConfig } | { status: 'unknown' } | { status: 'unavailable' };

async function ask(path: string, init?: RequestInit): Promise<Lookup> {
  const limit = abortAfter(REQUEST_MS);
  try {
    const response = await fetch(buildSettings.regionResolverUrl() + path, { ...init, signal: limit.signal });
    if (response.status === 404) return { status: 'unknown' };
    if (!response.ok) return { status: 'unavailable' };
    return { status: 'mapped', config: RegionRecord.parse(await response.json()) };
  } catch {
    return { status: 'unavailable' };
  } finally {
    limit.clear();
  }
}

const configOf = (answer: Lookup) => (answer.status === 'mapped' ? answer.config : null);
const normalized = (email: string) => email.trim().toLowerCase();

/** "unknown": no account was found. "unavailable": the resolver can't tell now. */
export const lookupRegion = (email: string): Promise<Lookup> =>
  ask(`/resolve?email=${encodeURIComponent(normalized(email))}`);

/** Null if the address is unknown, or if the resolver can't tell now. */
export const resolveRegion = async (email: string) => configOf(await lookupRegion(email));

/** Records the region of a new account, unless the address already has an account. Null if that failed. */
export async function registerRegion(email: string, country: string): Promise<RegionConfig | null> {
  const answer = await ask('/register', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ email: normalized(email), country: country.trim() }),
  });
  return configOf(answer);
}

/**
 * Returns the address and the API key of the region's backend, or null if this build has none. The key comes from the
 * resolver if possible, otherwise from the build.
 */
export async function resolveRegionByCode(code: string): Promise<RegionConfig | null> {
  const bundled = getBundledRegionConfig(code.toUpperCase());
  if (!bundled) return null;
  const config = configOf(await ask(`/config?region=${encodeURIComponent(code)}`));
  return config?.region === bundled.region && config.url === bundled.url ? config : bundled;
}

export function signupRegionForDevice(country: string, registered?: RegionConfig | null): RegionConfig {
  if (country.toUpperCase() === 'US' && registered?.region !== 'US') return bundledConfig('US');
  return registered ?? bundledConfig(regionForCountry(country));
}

/**
 * The regions to try at a sign-in, in order. `resolved`: whether the resolver has found the account. Throws
 * `RegionUnavailableError` if it hasn't, and the build has no US project.
 */
export async function getAuthRegionCandidates(
  email: string,
  deviceRegion: string | null | undefined,
): Promise<{ configs: RegionConfig[]; resolved: boolean }> {
  let config = await resolveRegion(email);
  if (!config) {
    await pause(PAUSE_MS);
    config = await resolveRegion(email);
  }
  if (config) {
    const isElsewhere = deviceRegion?.toUpperCase() === 'US' && config.region !== 'US';
    const home = isElsewhere ? getBundledRegionConfig('US') : null;
    return { configs: home ? [config, home] : [config], resolved: true };
  }

  // The sign-in tries these regions in order, and stops at one that is down. The resolver runs in Australia. If it
  // didn't answer because Australia is down, the other regions must come first.
  const others = REGIONS.filter((region) => region !== 'US' && region !== 'AU');
  const everywhere = await Promise.all(['US', ...others, 'AU'].map((code) => resolveRegionByCode(code)));
  const configs = everywhere.filter((found) => found !== null);
  if (configs[0]?.region !== 'US') throw new RegionUnavailableError();
  return { configs, resolved: false };
}

import { createHmac, randomBytes } from 'node:crypto';
import { errors, jwtVerify, SignJWT } from 'jose';

/** The keys of one region's backend. They are made on this machine and work nowhere else. */
export interface RegionKeys {
  /** Signs every token of the region; 32 random bytes in base64url. */
  secret: string;
  anonKey: string;
  serviceRoleKey: string;
}

type Role = 'anon' | 'authenticated' | 'service_role';

export interface Claims {
  role: Role;
  sub?: string;
  email?: string;
  session_id?: string;
  [claim: string]: unknown;
}

export class TokenError extends Error {
  readonly reason: 'expired' | 'invalid';
  constructor(reason: 'expired' | 'invalid') {
    super(reason === 'expired' ? 'JWT expired' : 'JWT invalid');
    this.reason = reason;
  }
}

const TEN_YEARS_S = 10 * 365 * 24 * 3600;
const ROLES: readonly unknown[] = ['anon', 'authenticated', 'service_role'] satisfies Role[];

export const signingKeyOf = (secret: string) => Buffer.from(secret, 'base64url');

export async function createRegionKeys(): Promise<RegionKeys> {
  const secret = randomBytes(32).toString('base64url');
  const apiKey = (role: Role) => signToken(secret, { role }, TEN_YEARS_S);
  return { secret, anonKey: await apiKey('anon'), serviceRoleKey: await apiKey('service_role') };
}

/** A region's key for an outside service. It is derived from the secret, so it needn't be stored. */
export function outsideKey(service: string, region: string, keys: RegionKeys): string {
  return createHmac('sha256', keys.secret).update(`${region}:${service}`).digest('base64url');
}

export function signToken(secret: string, claims: Claims, seconds: number): Promise<string> {
  const now = Math.floor(Date.now() / 1000);
  return new SignJWT(claims)
    .setProtectedHeader({ alg: 'HS256', typ: 'JWT' })
    .setIssuedAt(now)
    .setExpirationTime(now + seconds)
    .sign(signingKeyOf(secret));
}

async function verifyToken(secret: string, token: string): Promise<Claims> {
  try {
    const { payload } = await jwtVerify(token, signingKeyOf(secret), { algorithms: ['HS256'] });
    if (!ROLES.includes(payload.role)) throw new TokenError('invalid');
    return payload as Claims;
  } catch (error) {
    if (error instanceof TokenError) throw error;
    throw new TokenError(error instanceof errors.JWTExpired ? 'expired' : 'invalid');
  }
}

/** The caller's claims, from the bearer token or else the `apikey`. Throws a `TokenError` if that isn't valid. */
export function callerOf(request: Request, secret: string): Promise<Claims> {
  const bearer = /^bearer (.+)$/i.exec(request.headers.get('authorization') ?? '')?.[1];
  return verifyToken(secret, bearer ?? request.headers.get('apikey') ?? '');
}

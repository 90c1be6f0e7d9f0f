import { errors, jwtVerify, SignJWT } from 'jose';
import { signingKeyOf } from '../keys.ts';
import { Refusal } from './refusal.ts';

/** A token that opens one object. It names no role, so nobody can sign in with it. */
export function signLink(secret: string, objectPath: string, seconds: number): Promise<string> {
  return new SignJWT({ url: objectPath })
    .setProtectedHeader({ alg: 'HS256' })
    .setExpirationTime(Math.floor(Date.now() / 1000) + seconds)
    .sign(signingKeyOf(secret));
}

export async function checkLink(secret: string, objectPath: string, token: string): Promise<void> {
  try {
    const { payload } = await jwtVerify(token, signingKeyOf(secret), { algorithms: ['HS256'] });
    if (payload.url === objectPath) return;
  } catch (error) {
    if (!(error instanceof errors.JOSEError)) throw error;
    if (error instanceof errors.JWTExpired) throw new Refusal('InvalidSignature', 'The link has expired');
  }
  throw new Refusal('InvalidSignature');
}

import { createECDH, createPrivateKey, createPublicKey, randomUUID } from 'node:crypto';
import { Hono } from 'hono';
import { jwtVerify } from 'jose';
import { addressOf } from '../addresses.ts';
import { outsideKey, type RegionKeys } from '../keys.ts';
import type { Region, RegionSetup } from '../region.ts';

const TEAM = 'TEAM123456';
const LONGEST_SECRET = '183 days';

export type Apple = ReturnType<typeof createApple>;

/** The part of Apple that signs people in. */
export function createApple() {
  const emailByToken = new Map<string, string>();
  return {
    /** Returns a refresh token, a new one for each sign-in. */
    signIn(email: string): string {
      const token = `r${randomUUID()}`;
      emailByToken.set(token, email);
      return token;
    },
    /** The people whose Apple account is connected to our app. */
    connected: (): string[] => [...new Set(emailByToken.values())],
    /** Ends all tokens of the person. */
    revoke(token: string): void {
      const email = emailByToken.get(token);
      for (const [other, holder] of emailByToken) if (holder === email) emailByToken.delete(other);
    },
  };
}

/** The signing key that Apple gives a team. */
function teamKey(region: Region, keys: RegionKeys) {
  const secret = Buffer.from(outsideKey('apple', region, keys), 'base64url');
  const curve = createECDH('prime256v1');
  curve.setPrivateKey(secret);
  const point = curve.getPublicKey();
  const [d, x, y] = [secret, point.subarray(1, 33), point.subarray(33)].map((part) =>
    part.toString('base64url'),
  );
  return createPrivateKey({ key: { kty: 'EC', crv: 'P-256', d, x, y }, format: 'jwk' });
}

export const appleSettings = (region: Region, keys: RegionKeys): Record<string, string> => ({
  APPLE_URL: `${addressOf('outside')}/apple/${region}`,
  APPLE_TEAM_ID: TEAM,
  APPLE_CLIENT_ID: `tavrel.${region}`,
  APPLE_KEY_ID: `KEY${region}`,
  APPLE_KEY: teamKey(region, keys).export({ type: 'pkcs8', format: 'pem' }).toString(),
});

export function appleService({ apple, region, keys, settings }: RegionSetup): Hono {
  const app = new Hono();
  const publicKey = createPublicKey(teamKey(region, keys));

  app.post('/auth/revoke', async (c) => {
    const form = await c.req.parseBody<Record<string, string>>();
    const { client_id, client_secret = '', token } = form;
    const checks = {
      algorithms: ['ES256'],
      issuer: TEAM,
      subject: client_id,
      audience: 'https://appleid.apple.com',
      maxTokenAge: LONGEST_SECRET,
      requiredClaims: ['exp'],
    };
    const proof = await jwtVerify(client_secret, publicKey, checks).catch(() => null);
    if (client_id !== settings.APPLE_CLIENT_ID || proof?.protectedHeader.kid !== settings.APPLE_KEY_ID)
      return c.json({ error: 'invalid_client' }, 400);
    if (!token) return c.json({ error: 'invalid_request' }, 400);
    // The real service, too, answers an unknown token with success.
    apple.revoke(token);
    return c.body(null, 200);
  });
  return app;
}

import { Webhook } from 'standardwebhooks';
import { Refusal, textOf } from '../answer.ts';

/** Checks and reads an event of the mail service. Each webhook has a secret of its own. */
export async function signedMailEvent(request: Request, secret: string | undefined): Promise<unknown> {
  if (!secret) throw new Refusal('server_misconfigured');
  const body = await textOf(request);
  // The service signs by the Standard Webhooks rules, but gives the headers another prefix.
  const headers = ['id', 'timestamp', 'signature'].map((name) => [
    `webhook-${name}`,
    request.headers.get(`svix-${name}`) ?? '',
  ]);
  try {
    return new Webhook(secret).verify(body, Object.fromEntries(headers));
  } catch {
    throw new Refusal('invalid_signature');
  }
}

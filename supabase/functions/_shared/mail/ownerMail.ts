import type { SupabaseClient } from '@supabase/supabase-js';
import type { Env } from '../answer.ts';
import { sendMail } from './service.ts';

export interface Owner {
  country: string | null;
  language: 'en' | 'es';
}

/** E-mails a business's owner in their language. Fails unless the mail has gone: under the same key it goes once. */
export async function mailOwner(
  { server, env }: { server: SupabaseClient; env: Env },
  owner: string,
  key: string,
  wordsFor: (owner: Owner) => { subject: string; text: string },
): Promise<void> {
  const [{ data: business }, account] = await Promise.all([
    server.from('profiles').select('country, language').eq('id', owner).single().throwOnError(),
    server.auth.admin.getUserById(owner),
  ]);
  if (account.error) throw account.error;
  const words = wordsFor({ ...business, language: business.language === 'es' ? 'es' : 'en' });
  const mail = { senderName: 'Tavrel', to: account.data.user.email ?? '', ...words };
  const { fate } = await sendMail(env, mail, key);
  if (fate !== 'sent') throw new Error(`The mail to the owner is not confirmed: ${fate}`);
}

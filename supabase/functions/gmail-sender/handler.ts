import { mailboxHandler } from '../_shared/mail/mailboxConnection.ts';

export const handler = mailboxHandler('gmail');

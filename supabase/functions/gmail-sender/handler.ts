export { mailboxStatus as handler } from '../_shared/mailboxStatus.ts';

import { z } from 'zod';
import { logFault } from '../_shared/answer.ts';
import { amountText } from '../_shared/cards/terms.ts';
import { withoutEmphasis } from '../_shared/emphasis.ts';
import { toCents } from '../_shared/money.ts';
import { sendPushOrThrow, type Push, type Pushing } from '../_shared/push.ts';
import { dayAndMonthIn, textIn } from '../_shared/pushTexts.ts';
import { scheduled } from '../_shared/scheduled.ts';
import { postToOurTeam } from '../_shared/ourTeamChat.ts';
import { BillFacts, billWords } from './billNotice.ts';
import { ContractFacts, contractWords } from './contractNotice.ts';
import { type DueNotice, tellDue } from './dueNotices.ts';
import { mailOwners } from './mailOwners.ts';
import { checkPushReceipts } from './checkPushReceipts.ts';

const AT_ONCE = 20;

const Words = z.object({ title: z.string(), body: z.string() });

const Notice = z.discriminatedUnion('kind', [
  z.object({
    kind: z.literal('briefing'),
    facts: z.object({ count: z.number(), revenue: z.number(), country: z.string().nullable() }),
  }),
  z.object({
    kind: z.literal('unpaid'),
    facts: z.object({ count: z.number(), number: z.number().nullable(), client: z.string().nullable() }),
  }),
  z.object({ kind: z.literal('news'), facts: Words }),
  z.object({ kind: z.literal('support'), facts: z.object({ body: z.string() }) }),
  z.object({
    kind: z.literal(['payment', 'push']),
    facts: z.object({
      category: z.string().default('bank_feed_paid'),
      data: z.record(z.string(), z.json()),
      en: Words,
      es: Words,
    }),
  }),
  z.object({
    kind: z.literal('visit'),
    facts: z.object({
      clientId: z.string(),
      client: z.string(),
      day: z.string(),
      own: z.string(),
      price: z.number().nullable(),
      country: z.string().nullable(),
    }),
  }),
  z.object({ kind: z.literal('contract'), facts: ContractFacts }),
  z.object({
    kind: z.literal('season'),
    facts: z.object({ client: z.string(), day: z.string(), country: z.string().nullable() }),
  }),
  z.object({ kind: z.literal('unsent_bill'), about: z.string(), facts: BillFacts }),
  z.object({ kind: z.literal('team'), facts: z.object({ text: z.string() }) }),
]);

/**
 * Sends the notices that the database has queued, at once or within a minute, and reads the push service's receipts.
 */
export const handler = scheduled(async (run) => {
  const parts = [
    tellDue(run, { byMail: false, atOnce: AT_ONCE }, (notice) => tell(run, notice)),
    mailOwners(run),
    checkPushReceipts(run),
  ];
  // A part that fails must not end the run while the others go on: the next run would send their notices again.
  await Promise.all(parts.map((part) => part.catch(logFault)));
});

async function tell(pushing: Pushing, notice: DueNotice): Promise<void> {
  const { data: known, error } = Notice.safeParse(notice);
  if (error) console.error(`The notice of ${notice.kind} ${notice.about} has no words: ${error.message}`);
  else if (known.kind === 'team') await postToOurTeam(pushing.env, known.facts.text);
  else await sendPushOrThrow(pushing, notice, pushFor(known));
}

function pushFor(notice: Exclude<z.output<typeof Notice>, { kind: 'team' }>): Push {
  const { kind, facts } = notice;
  switch (kind) {
    case 'briefing': {
      const words = { count: facts.count, amount: amountText(toCents(facts.revenue), facts) };
      return {
        category: 'briefing',
        data: { screen: 'Home' },
        wordsIn: (language) => ({
          title: textIn(language, 'settings.morningBriefing')!,
          body: textIn(language, 'push.briefing', words)!,
        }),
      };
    }
    case 'unpaid':
      return {
        category: 'invoice',
        data: { screen: 'JobHistory', params: { statusFilter: 'invoiced' } },
        wordsIn: (language) => ({
          title: textIn(language, 'push.unpaidTitle')!,
          body: textIn(language, 'push.unpaid', {
            count: facts.count,
            number: facts.number ?? '—',
            client: facts.client ?? '—',
          })!,
        }),
      };
    case 'news':
      return { category: 'updates', data: { screen: 'WhatsNew' }, wordsIn: () => facts };
    case 'support':
      return {
        category: 'support',
        data: { type: 'support_reply' },
        wordsIn: (language) => ({
          title: textIn(language, 'push.supportReply')!,
          body: withoutEmphasis(facts.body),
        }),
      };
    case 'visit':
      return {
        category: 'visit',
        data: { screen: 'ClientDetails', params: { clientId: facts.clientId } },
        wordsIn: (language) => ({
          title: textIn(language, 'push.visitGoneTitle')!,
          body: textIn(language, 'push.visitGone', {
            client: facts.client,
            own: [facts.own, facts.price && amountText(toCents(facts.price), facts)]
              .filter(Boolean)
              .join(', '),
            date: dayAndMonthIn(language, facts.day, facts.country),
          })!,
        }),
      };
    case 'contract':
      return {
        category: 'seasonal',
        data: { screen: 'ClientDetails', params: { clientId: facts.clientId } },
        wordsIn: (language) => contractWords(facts, language),
      };
    case 'season':
      return {
        category: 'seasonal',
        data: { screen: 'Seasonals' },
        wordsIn: (language) => {
          const params = { name: facts.client, date: dayAndMonthIn(language, facts.day, facts.country) };
          return {
            title: textIn(language, 'seasonals.bookBannerTitle', params)!,
            body: textIn(language, 'seasonals.bookBannerBody', params)!,
          };
        },
      };
    case 'unsent_bill': {
      const [bill, ...others] = facts;
      const search = `INV-${bill!.number}`;
      const one = { clientSearch: search, focusInvoiceId: notice.about, focusInvoiceSearch: search };
      return {
        category: 'seasonal',
        data: { screen: 'JobHistory', params: others.length ? {} : one },
        wordsIn: (language) => billWords(facts, language),
      };
    }
    case 'payment':
    case 'push':
      return { category: facts.category, data: facts.data, wordsIn: (language) => facts[language] };
  }
}

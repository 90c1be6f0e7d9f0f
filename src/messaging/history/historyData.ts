/*
 * Gathers what the database and this phone know of one client's messages, as eight lists that are
 * read at the same time. The row types are inferred from the fetch functions, so each query is the
 * one place that decides which fields its list has. Every database read has a time limit and a row
 * limit, and if one fails, the rows of an earlier result take its place, so a slow table doesn't
 * empty the history. The two lists kept on the phone are read without such a fallback.
 */
import { getClient } from '@/core/backend/state';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf } from '@/core/net';
import { type DeviceMessageRecord, readQueuedEmails, readTextHandoffs } from '../notify/deviceHistory';
import { SERVER_SMS_ENABLED, serverSmsAvailableHere } from '../serverSms';

const SOURCE_MS = 8000;
const MOST_ROWS = 100;
const MOST_QUOTES = 500;
const NEWEST_FIRST = { ascending: false };

interface Own {
  user_id: string;
  client_id: string;
}

type RowsOf<Fetch extends (own: Own) => Promise<unknown>> = Awaited<ReturnType<Fetch>>;

/** The latest records of messages to and from one client. `texts` come newest first. */
export interface MessageSources {
  texts: RowsOf<typeof fetchTexts>;
  emails: RowsOf<typeof fetchEmails>;
  log: RowsOf<typeof fetchLog>;
  invoices: RowsOf<typeof fetchSentInvoices>;
  confirmations: RowsOf<typeof fetchConfirmations>;
  quotes: RowsOf<typeof fetchQuotes>;
  textHandoffs: DeviceMessageRecord[];
  queuedEmails: DeviceMessageRecord[];
}

/** If a source can't be read in time, its rows from `before` are used, or none. Null without a business. */
export async function fetchMessageSources(
  client_id: string,
  before?: MessageSources,
): Promise<MessageSources | null> {
  const user_id = getCachedBusinessId();
  if (!user_id) return null;
  const own = { user_id, client_id };
  // Turns a failed read into the rows known before, so that it can't reject the `Promise.all`
  // below. Only a failure does this: a read that succeeds with no rows replaces the earlier ones
  // by an empty list.
  const either = <Row>(read: Promise<Row[]>, known: Row[] = []) => read.catch(() => known);
  const [texts, emails, log, invoices, confirmations, quotes, textHandoffs, queuedEmails] = await Promise.all(
    [
      either(fetchTexts(own), before?.texts),
      either(fetchEmails(own), before?.emails),
      either(fetchLog(own), before?.log),
      either(fetchSentInvoices(own), before?.invoices),
      either(fetchConfirmations(own), before?.confirmations),
      either(fetchQuotes(own), before?.quotes),
      readTextHandoffs(client_id),
      readQueuedEmails(client_id),
    ],
  );
  return { texts, emails, log, invoices, confirmations, quotes, textHandoffs, queuedEmails };
}

/**
 * Each call gets the whole `SOURCE_MS` for itself. `fetchEmails` can make two calls in turn, so it
 * may take up to twice as long as the others.
 */
const rowsOf = <Row>(call: Parameters<typeof dataOf<Row[]>>[0]): Promise<Row[]> => dataOf(call, SOURCE_MS);

/**
 * Where the server can't send texts, this succeeds with an empty list and asks nothing, so texts
 * from `before` aren't used either.
 */
async function fetchTexts(own: Own) {
  if (!SERVER_SMS_ENABLED || !serverSmsAvailableHere()) return [];
  return rowsOf(
    getClient()
      .from('sms_messages')
      .select(
        `id, created_at, sent_at, direction, kind, template, body, status, twilio_sid, invoice_id, read_at,
         surfaced_at, error_code, scheduled_for, send_after`,
      )
      .match(own)
      .order('created_at', NEWEST_FIRST)
      .limit(MOST_ROWS),
  );
}

/**
 * The e-mail queue has the business in `merchant_id`, hence the renaming. Any failure of the
 * function leads to the table, a timeout too.
 */
function fetchEmails({ user_id: merchant_id, client_id }: Own) {
  const history = getClient().rpc('client_email_history', { p_client: client_id, p_limit: MOST_ROWS });
  // If a region's backend doesn't have the function yet, the table is read.
  return rowsOf(history).catch(() =>
    rowsOf(
      getClient()
        .from('email_queue')
        .select()
        .match({ merchant_id, client_id })
        // `fetchLog` reads the e-mails of these kinds.
        .not('kind', 'in', '(letter,visit_message)')
        .order('created_at', NEWEST_FIRST)
        .limit(MOST_ROWS),
    ),
  );
}

/**
 * `historyEntries` compares `provider_message_id` with the `twilio_sid` of the texts, to drop the
 * log's row of a text that it already shows.
 */
const fetchLog = (own: Own) =>
  rowsOf(
    getClient()
      .from('client_messages')
      .select(
        'id, created_at, sent_at, kind, channel, delivery_status, job_id, invoice_id, provider_message_id',
      )
      .match(own)
      .order('created_at', NEWEST_FIRST)
      .limit(MOST_ROWS),
  );

/**
 * Quotes are in this table too and aren't filtered out. A row holds just the last sending, so an
 * invoice that was sent twice comes once.
 */
const fetchSentInvoices = (own: Own) =>
  rowsOf(
    getClient()
      .from('invoices')
      .select('id, last_sent_at, sent_via')
      .match(own)
      .not('last_sent_at', 'is', null)
      .order('last_sent_at', NEWEST_FIRST)
      .limit(MOST_ROWS),
  );

/**
 * The job's id is matched with the `job_id` of e-mails and log rows, so that a confirmation listed
 * there isn't shown twice.
 */
const fetchConfirmations = (own: Own) =>
  rowsOf(
    getClient()
      .from('jobs')
      .select('id, confirmation_sent_at, email_status')
      .match(own)
      .not('confirmation_sent_at', 'is', null)
      .order('confirmation_sent_at', NEWEST_FIRST)
      .limit(MOST_ROWS),
  );

const fetchQuotes = (own: Own) =>
  rowsOf(
    getClient()
      .from('invoices')
      .select('id')
      .match({ ...own, type: 'quote' })
      .limit(MOST_QUOTES),
  );

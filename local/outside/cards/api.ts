/*
 * Takes REST calls for customers, payments, saved methods and checkout pages, and joins them with
 * the routes for accounts and American banks under one prefix. A handler checks its form against a
 * schema, then writes to the ledger or leaves the change to `cards`. Refusals are thrown as
 * `CardsError` from any depth and become answers in one place. Around all of it, `idempotent`
 * stores the answers to requests that carry a key.
 */
import { type Context, Hono } from 'hono';
import { z } from 'zod';
import { addressOf } from '../../addresses.ts';
import type { RegionSetup, Service } from '../../region.ts';
import { usBankApi } from '../banks/usApi.ts';
import { accountApi } from './accountApi.ts';
import { cents, formOf, listAnswer } from './forms.ts';
import { CardsError, newId, nowInSeconds, type PaymentIntent, type Session } from './ledger.ts';
import { offeredMethods } from './methods.ts';

/**
 * `formOf` delivers a list as an object with its indexes as names, so { 0: "card", 1: "acss_debit"
 * } becomes ["card", "acss_debit"]. The items come in the order of their indexes, not of the form.
 */
const listOf = <T extends z.ZodType>(item: T) =>
  z.record(z.string(), item).transform((items) => Object.values(items));

/**
 * Shared by direct payments and both kinds of checkout page, which keep it until an intent is
 * made.
 */
const IntentData = z.object({
  application_fee_amount: cents.optional(),
  transfer_data: z.object({ destination: z.string() }).optional(),
  on_behalf_of: z.string().optional(),
  description: z.string().optional(),
  metadata: z.record(z.string(), z.string()).optional(),
});
/**
 * A request that names no methods asks for cards alone.
 */
const methods = listOf(z.string()).default(['card']);
const NewIntent = IntentData.extend({
  amount: cents.positive(),
  currency: z.string().length(3),
  customer: z.string().optional(),
  payment_method: z.string().optional(),
  allowed_payment_method_types: methods,
});
/** `return_url` is required for all methods, as some redirect the client. */
const Confirmation = z.object({
  return_url: z.url(),
  mandate: z.string().optional(),
  expand: listOf(z.string()).default([]),
});
/**
 * Without `verification_method`, clients can also type in their account. Then the payment waits until they have
 * confirmed small deposits.
 */
const Instant = z.object({ verification_method: z.literal('instant').optional() });
const CanadianDebit = Instant.extend({
  /** Required on a setup page, and refused elsewhere. */
  currency: z.literal('cad').optional(),
  mandate_options: z.object({
    payment_schedule: z.literal('interval'),
    interval_description: z.string().min(1),
    transaction_type: z.enum(['personal', 'business']),
  }),
});
const price_data = z.object({ currency: z.string(), unit_amount: cents });
const NewSession = z.object({
  mode: z.enum(['payment', 'setup']),
  currency: z.string().optional(),
  line_items: listOf(z.object({ quantity: cents, price_data })).default([]),
  allowed_payment_method_types: methods,
  payment_method_options: z
    .object({ acss_debit: CanadianDebit.optional(), us_bank_account: Instant.optional() })
    .default({}),
  payment_intent_data: IntentData.optional(),
  setup_intent_data: IntentData.optional(),
  customer: z.string().optional(),
  custom_text: z.object({ submit: z.object({ message: z.string() }) }).optional(),
  expires_at: z.coerce.number().optional(),
  success_url: z.url(),
  cancel_url: z.url().optional(),
});
/**
 * All fields may be missing, but one that is sent must be text.
 */
const Details = z.object({ name: z.string(), email: z.string(), phone: z.string() }).partial();

/**
 * The key is the type itself: "card" gives { card: { brand: "visa", last4: "4242" } }, and other
 * types have just `last4`.
 */
const accountOf = (type: string) => ({
  [type]: type === 'card' ? { brand: 'visa', last4: '4242' } : { last4: '6789' },
});

/** The card processor's REST API, as far as our functions call it. */
export function cardService({ region, cards, banks }: RegionSetup): Service {
  const { ledger } = cards;
  const app = new Hono().basePath('/cards/v1');

  // With `on_behalf_of` the methods also depend on that account, and a disconnected one makes the
  // request fail. Without it no account is passed.
  const offered = (asked: string[], currency: string, { on_behalf_of }: { on_behalf_of?: string }) =>
    offeredMethods(asked, currency, on_behalf_of ? cards.accounts.get(on_behalf_of) : undefined);
  // Adds the charge to a copy for the answer, so the ledger doesn't hold it. The test by
  // `includes` accepts "latest_charge" as well as "payment_intent.latest_charge", the form used
  // for a session.
  function withCharge(intent: PaymentIntent, expand = '') {
    if (!expand.includes('latest_charge')) return intent;
    const type = intent.payment_method_types[0]!;
    // Null until the payment has succeeded, and also if there was no fee or a fee of 0. The id is
    // the intent's with a prefix, which the route for fee refunds takes off again.
    const application_fee =
      intent.status === 'succeeded' && intent.application_fee_amount
        ? { id: `fee_${intent.id}`, amount_refunded: cards.feeRefunded(intent.id) }
        : null;
    const latest_charge = { payment_method_details: { type, ...accountOf(type) }, application_fee };
    return { ...intent, latest_charge };
  }

  /** An unknown id counts as a customer: tests and the demo write ids of their own into the database. */
  function customerIn(c: Context): string {
    const id = c.req.param('id')!;
    // Only a record marked as deleted is refused. An id without a record passes.
    if (ledger.list('customer').some((one) => one.id === id && one.deleted))
      throw new CardsError(404, `No such customer: '${id}'`, { code: 'resource_missing' });
    return id;
  }
  app.post('/customers/:id', async (c) =>
    c.json(ledger.put({ object: 'customer', id: customerIn(c), ...(await formOf(c, Details)) })),
  );
  // Replaces the whole record, so the name, email and phone are gone from the ledger. Later calls
  // for this customer, a second deletion included, get a 404.
  app.delete('/customers/:id', (c) =>
    c.json(ledger.put({ object: 'customer', id: customerIn(c), deleted: true })),
  );
  app.get('/customers/:id/payment_methods', (c) => {
    const id = customerIn(c);
    return c.json(listAnswer(ledger.list('payment_method').filter(({ customer }) => customer === id)));
  });
  app.post('/payment_methods/:id/detach', async (c) => {
    const method = ledger.get('payment_method', c.req.param('id'));
    // Detaching sets the customer to null, so doing it twice ends here.
    if (!method.customer) throw new CardsError(400, 'This payment method is attached to no customer.');
    await cards.endMandate(method.id);
    // The record stays in the ledger, as intents still refer to it by id. It merely leaves the
    // customer's list.
    return c.json(ledger.put({ ...method, customer: null }));
  });
  app.get('/setup_intents/:id', (c) => {
    const intent = ledger.get('setup_intent', c.req.param('id'));
    const method = ledger.get('payment_method', intent.payment_method);
    // The method is filled in on each call, without being asked for, while the ledger keeps just
    // its id.
    return c.json({ ...intent, payment_method: { ...method, ...accountOf(method.type) } });
  });

  app.post('/payment_intents', async (c) => {
    // The asked methods are taken out of the fields, so that the intent stores only those that
    // `offered` lets through.
    const { allowed_payment_method_types, ...fields } = await formOf(c, NewIntent);
    const payment_method_types = offered(allowed_payment_method_types, fields.currency, fields);
    // An intent that already names a method just needs confirming. Otherwise the client still has
    // to choose one.
    const status = fields.payment_method ? 'requires_confirmation' : 'requires_payment_method';
    const id = newId('pi');
    return c.json(
      ledger.put<PaymentIntent>({
        object: 'payment_intent',
        id,
        client_secret: newId(`${id}_secret`),
        status,
        payment_method_types,
        ...fields,
      }),
    );
  });
  app.get('/payment_intents/:id', (c) =>
    c.json(withCharge(ledger.get('payment_intent', c.req.param('id')), c.req.query('expand[0]'))),
  );
  app.post('/application_fees/:id/refunds', async (c) => {
    const { amount } = await formOf(c, z.object({ amount: cents.positive() }));
    // "fee_pi_1" leads back to the intent "pi_1", the reverse of the id made in `withCharge`.
    return c.json(cards.returnFeeDifference(c.req.param('id').replace('fee_', ''), amount));
  });
  app.post('/payment_intents/:id/confirm', async (c) => {
    // `return_url` is checked but not passed on: a request without it fails with 400 before
    // anything is confirmed.
    const { mandate, expand } = await formOf(c, Confirmation);
    return c.json(withCharge(cards.confirm(c.req.param('id'), mandate), expand[0]));
  });
  app.post('/payment_intents/:id/cancel', (c) => c.json(cards.cancel(c.req.param('id'))));

  app.post('/checkout/sessions', async (c) => {
    const {
      line_items,
      allowed_payment_method_types,
      payment_method_options: { acss_debit, us_bank_account },
      payment_intent_data,
      setup_intent_data,
      ...fields
    } = await formOf(c, NewSession);
    // The mode isn't consulted: payment data wins if both are sent, and neither gives an empty
    // object.
    const intent_data = payment_intent_data ?? setup_intent_data ?? {};
    // A request without a currency of its own takes that of its first line, so it needs at least
    // one line.
    const currency = fields.currency ?? line_items[0]!.price_data.currency;
    const payment_method_types = offered(allowed_payment_method_types, currency, intent_data);
    // A setup page must name the currency in the debit's options, and a payment page must not.
    // Mode "payment" with "cad" compares true with false and is refused, as is mode "setup"
    // without a currency.
    if (
      payment_method_types.includes('acss_debit') &&
      (!acss_debit || !!acss_debit.currency !== (fields.mode === 'setup'))
    )
      throw new CardsError(400, 'This page lacks the terms of a Canadian debit.', {
        param: 'payment_method_options[acss_debit]',
      });
    const id = newId('cs');
    // Two pieces at 1500 and one at 500 make 3500. A setup page has null instead of a sum.
    const total = line_items.reduce((sum, line) => sum + line.quantity * line.price_data.unit_amount, 0);
    // The order of the spread matters: an `expires_at` from the request replaces the default of 24
    // hours, while the currency worked out above comes last and stands. `typed_methods` keeps each
    // bank method that isn't limited to "instant", even one without options: with "instant" for
    // `acss_debit` alone, the list is ["us_bank_account"].
    const session: Session = {
      object: 'checkout.session',
      id,
      status: 'open',
      url: `${addressOf('outside')}/card-pages/${region}/${id}`,
      amount_total: fields.mode === 'payment' ? total : null,
      payment_method_types,
      typed_methods: Object.entries({ acss_debit, us_bank_account })
        .filter(([, options]) => !options?.verification_method)
        .map(([method]) => method),
      payment_intent: null,
      expires_at: nowInSeconds() + 24 * 3600,
      intent_data,
      ...fields,
      currency,
    };
    return c.json(ledger.put(session));
  });
  app.get('/checkout/sessions/:id', (c) => {
    const session = cards.session(c.req.param('id'));
    const expand = c.req.query('expand[0]');
    // Before a payment exists `payment_intent` is null, so the session is answered as it is, even
    // if the expansion was asked for.
    const intentId = expand?.startsWith('payment_intent') && session.payment_intent;
    return c.json(
      intentId
        ? { ...session, payment_intent: withCharge(ledger.get('payment_intent', intentId), expand) }
        : session,
    );
  });
  app.post('/checkout/sessions/:id/expire', (c) => c.json(cards.expire(c.req.param('id'))));

  // Serves `/refunds` and `/disputes`. Both need the payment in the query, since without it
  // nothing matches and the list is empty.
  for (const kind of ['refund', 'dispute'] as const) {
    app.get(`/${kind}s`, (c) =>
      c.json(
        listAnswer(ledger.list(kind).filter((one) => one.payment_intent === c.req.query('payment_intent'))),
      ),
    );
  }
  // Mounted routes get the prefix too, and what they throw reaches the error handler below, as
  // they set none of their own.
  app.route('/', accountApi(region, cards));
  app.route('/', usBankApi(banks));

  app.notFound((c) =>
    c.json({ error: { type: 'invalid_request_error', message: 'Unrecognized request URL.' } }, 404),
  );
  app.onError((error, c) => {
    // Anything else is a programming error and not an answer of the API, so it is thrown on.
    if (!(error instanceof CardsError)) throw error;
    // The details come last, so a `code` or `param` given with the error joins its type and
    // message. Status 429 also gets a header that invites a retry.
    return c.json(
      { error: { type: 'invalid_request_error', message: error.message, ...error.details } },
      error.status,
      { 'request-id': newId('req'), ...(error.status === 429 && { 'stripe-should-retry': 'true' }) },
    );
  });
  // Wrapped around the whole app, so the mounted routes and the error answers are covered too.
  return idempotent(async (request) => app.fetch(request));
}

/**
 * Holds the place of an answer while the first request with a key is still running. A second one
 * arriving meanwhile gets this 409.
 */
const KEY_IN_USE = {
  status: 409,
  body: { error: { type: 'idempotency_error', code: 'idempotency_key_in_use', message: 'Try again.' } },
};

/** Repeats the first answer to a known idempotency key. An answer with status 429 isn't repeated. */
function idempotent(service: Service): Service {
  // Kept in memory as long as the service runs, so a restart forgets the keys.
  const answers = new Map<string, { status: number; headers?: Headers; body: unknown }>();
  return async (request) => {
    const key = request.headers.get('idempotency-key');
    if (!key) return service(request);
    if (!answers.has(key)) {
      // Set before the await, so no other request with this key can slip in and do the work twice.
      answers.set(key, KEY_IN_USE);
      const first = await service(request);
      if (first.status === 429) {
        // Frees the key, so that a retry with it really runs.
        answers.delete(key);
        return first;
      }
      // Reading the body uses it up, so the first caller also gets an answer rebuilt from what is
      // stored here.
      answers.set(key, { status: first.status, headers: first.headers, body: await first.json() });
    }
    // The rest is the status and the headers, so a repeated refusal even carries the same
    // `request-id`.
    const { body, ...rest } = answers.get(key)!;
    return Response.json(body, rest);
  };
}

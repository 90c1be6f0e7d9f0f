import { Hono } from 'hono';
import { html } from 'hono/html';
import { REGIONS, type Region, type RegionSetup } from '../../region.ts';
import { accountPages } from './accountPages.ts';
import { CardsError, type PaymentIntent, type Session } from './ledger.ts';
import { debitOf } from './methods.ts';
import { page } from './page.ts';
import type { Ending, Outcome } from './processor.ts';

const OUTCOMES: Record<Exclude<Outcome, 'succeeds'>, string> = {
  settles_later: 'Settles later',
  declines: 'Declines',
  lacks_funds: 'Finds too little money',
  has_expired: 'Has expired',
  wants_approval: 'Wants approval',
};

/** What people open in a browser: the pay and setup pages, and a list of payments on which you decide as the bank. */
export function cardPages(regions: Record<Region, RegionSetup>): Hono {
  const app = new Hono();
  app.get('/', (c) => {
    const rows = REGIONS.flatMap((region) =>
      regions[region].cards
        .payments()
        .reverse()
        .map((one) => paymentRow(region, one)),
    );
    return c.html(page('Card payments', rows.length ? rows : html`<p>Nothing was paid yet.</p>`));
  });

  for (const region of REGIONS) {
    const { cards } = regions[region];
    app.route(`/${region}/connect`, accountPages(regions[region]));
    app.get(`/${region}/:id`, (c) => c.html(sessionPage(cards.session(c.req.param('id')))));
    app.post(`/${region}/:id`, async (c) => {
      const { method, outcome } = await c.req.parseBody<{ method: string; outcome: string }>();
      const chosen = Object.hasOwn(OUTCOMES, outcome) ? (outcome as Outcome) : undefined;
      try {
        return c.redirect((await cards.finishPage(c.req.param('id'), method, chosen)).success_url, 303);
      } catch (error) {
        if (!(error instanceof CardsError)) throw error;
        return c.html(sessionPage(cards.session(c.req.param('id')), error.message));
      }
    });
    app.post(`/${region}/:id/settle`, async (c) => {
      const { result } = await c.req.parseBody<{ result: Ending }>();
      await cards.settle(c.req.param('id'), result);
      return c.redirect('/card-pages', 303);
    });
    app.post(`/${region}/:id/refund`, async (c) => {
      await cards.refund(c.req.param('id'));
      return c.redirect('/card-pages', 303);
    });
  }
  app.onError((error, c) => {
    if (!(error instanceof CardsError)) throw error;
    return c.text(error.message, error.status);
  });
  return app;
}

const money = (cents: number, currency: string) =>
  new Intl.NumberFormat('en', { style: 'currency', currency, currencyDisplay: 'narrowSymbol' }).format(
    cents / 100,
  );

function sessionPage(session: Session, failure?: string) {
  if (session.status !== 'open')
    return page(session.status === 'expired' ? 'This page has expired' : 'All done', '');
  const isPayment = session.mode === 'payment';
  return page(
    isPayment ? (session.intent_data.description ?? 'Payment') : 'Set up AutoPay',
    html`<form method="post">
      <p>${session.custom_text?.submit.message}</p>
      <label>
        Payment method
        <select name="method">
          ${session.payment_method_types.map((type) => html`<option>${type}</option>`)}
        </select>
      </label>
      <label>
        What the bank does with a payment
        <select name="outcome">
          <option value="">The usual</option>
          ${Object.entries(OUTCOMES).map(([value, words]) => html`<option value="${value}">${words}</option>`)}
        </select>
      </label>
      ${failure && html`<p role="alert">${failure}</p>`}
      <button>${isPayment ? `Pay ${money(session.amount_total!, session.currency)}` : 'Save'}</button>
      ${session.cancel_url && html`<a href="${session.cancel_url}">Back</a>`}
    </form>`,
  );
}

function paymentRow(region: Region, intent: PaymentIntent) {
  const { id, amount, currency, description, status, payment_method_types } = intent;
  const [method] = payment_method_types;
  const { settlesWithin = 'some days' } = debitOf(method) ?? {};
  const bank = html`<p>A real bank answers within ${settlesWithin}.</p>
    <form method="post" action="/card-pages/${region}/${id}/settle">
      <button name="result" value="succeeds">Settle</button>
      <button name="result" value="fails">Fail</button>
      <button name="result" value="fails_for_good">Fail, and end the mandate</button>
    </form>`;
  const refund = html`<form method="post" action="/card-pages/${region}/${id}/refund">
    <button>Refund</button>
  </form>`;
  return html`<article>
    ${money(amount, currency)}, ${description}, ${region}, ${method}: ${status}
    ${status === 'processing' ? bank : refund}
  </article>`;
}

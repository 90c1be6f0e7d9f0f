import { Hono } from 'hono';
import { html } from 'hono/html';
import { REGIONS, type Region, type RegionSetup } from '../../region.ts';
import { page } from '../cards/page.ts';
import type { Choice } from './banks.ts';

const CHOICES: Record<Choice, string> = {
  live: 'Approve',
  test: 'Approve for the test bank',
  later: 'Approve, but let the bank confirm it later',
  cancel: 'Cancel',
};

const form = html`<form method="post">
  ${Object.entries(CHOICES).map(
    ([choice, label]) => html`<p><button name="choice" value="${choice}">${label}</button></p>`,
  )}
</form>`;

/** The page on which an owner lets us read a bank account. */
export function bankPages(regions: Record<Region, RegionSetup>): Hono {
  const app = new Hono();
  for (const region of REGIONS) {
    app.get(`/${region}/:id`, (c) =>
      c.html(page('Share your bank account?', form, 'A stand-in for your bank. It shares made-up payments.')),
    );
    app.post(`/${region}/:id`, async (c) => {
      const { choice } = await c.req.parseBody<{ choice: Choice }>();
      await regions[region].banks.choose(c.req.param('id'), choice);
      const { redirect_uri, cancel_uri, return_url } = c.req.query();
      const result = choice === 'cancel' ? 'cancel' : 'success';
      const back = (choice === 'cancel' ? cancel_uri : redirect_uri) ?? `${return_url}?result=${result}`;
      return c.redirect(back, 303);
    });
  }
  return app;
}

/*
 * Shows the support threads of all regions on one page and takes the answers written there. A GET
 * reads each region's database and draws a card per thread; the card's form posts to its region's
 * route, which writes to that same database and redirects back. The forms and the redirect name
 * `/support`, while the routes leave it out, so the app has to be mounted there.
 */
import { Hono } from 'hono';
import { html } from 'hono/html';
import { REGIONS, type Region, type RegionSetup } from '../region.ts';
import { page } from './cards/page.ts';

interface Thread {
  id: string;
  status: string;
  member: string;
  business: string | null;
  /**
   * Oldest first, with `id` deciding between equal times. The query uses inner joins, so a thread
   * without messages isn't listed.
   */
  messages: {
    sender: 'user' | 'system' | 'team';
    body: string;
    /**
     * Text and not a Date, because `json_agg` turns the whole row into JSON.
     */
    created_at: string;
    ai_context: { role: string; content: string }[] | null;
  }[];
}

/** In each region, threads that wait for an answer come first. */
const THREADS = `
  select thread.id, thread.status, coalesce(member.full_name, member.email) as member, business.business_name as business,
    json_agg(message order by message.created_at, message.id) as messages
  from support_threads thread
  join support_messages message on message.thread_id = thread.id
  join profiles member on member.id = thread.user_id
  join profiles business on business.id = thread.business_id
  group by thread.id, member.id, business.id
  order by thread.status = 'waiting' desc, max(message.created_at) desc`;

const WRITE = 'insert into support_messages (thread_id, sender, body) values ($1, $2, $3)';
const MARK = 'update support_threads set status = $2 where id = $1';

/** The page on which you answer members as our support people. */
export function supportDesk(regions: Record<Region, RegionSetup>): Hono {
  const app = new Hono();
  app.get('/', async (c) => {
    const threads = await Promise.all(
      REGIONS.map(async (region) => {
        const { rows } = await regions[region].db.query<Thread>(THREADS);
        return rows.map((thread) => threadCard(region, thread));
      }),
    );
    // The regions keep the order of `REGIONS`, so a waiting thread of the second comes after all
    // threads of the first.
    const cards = threads.flat();
    const content = cards.length ? cards : html`<p>Nobody has written yet.</p>`;
    return c.html(page('Support desk', content, 'Here you play our support people.'));
  });

  for (const region of REGIONS) {
    const { db } = regions[region];
    app.post(`/${region}/:id`, async (c) => {
      const { body, action } = await c.req.parseBody<{ body: string; action: string }>();
      const id = c.req.param('id');
      // Sorting writes no message, so whatever stands in the field is dropped.
      if (action === 'sort') await db.query(MARK, [id, 'sorted']);
      else await db.query(WRITE, [id, action === 'note' ? 'system' : 'team', body]);
      // A note leaves the status alone. The message goes in first: if that fails, the thread isn't
      // marked as answered.
      if (action === 'answer') await db.query(MARK, [id, 'answered']);
      // With 303 the browser loads the page by GET, so a reload doesn't post the message again.
      return c.redirect('/support', 303);
    });
  }
  return app;
}

const SENDERS = { user: 'Member', system: 'Note', team: 'Support' };

/**
 * `html` escapes the values put into it, but not the results of a nested `html`. A null `business`
 * or `ai_context` prints nothing.
 */
const threadCard = (region: Region, { id, status, member, business, messages }: Thread) =>
  html`<article aria-label="${member}">
    <small>${region}, ${business}</small>
    <h2>${member}: ${status}</h2>
    ${messages.map(
      ({ sender, body, ai_context }) =>
        html`<p style="white-space: pre-wrap"><b>${SENDERS[sender]}:</b> ${body}</p>
          ${
            ai_context &&
            html`<details open>
              <summary>The chat with the assistant before that</summary>
              ${ai_context.map(({ role, content }) => html`<p>${role}: ${content}</p>`)}
            </details>`
          }`,
    )}
    <form method="post" action="/support/${region}/${id}">
      <label>Message <input name="body" required /></label>
      <button name="action" value="answer">Answer</button>
      <button name="action" value="note">Add as a note</button>
      <button name="action" value="sort" formnovalidate>Sorted</button>
    </form>
  </article>`;

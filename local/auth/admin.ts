import { Hono } from 'hono';
import { z } from 'zod';
import { inTransaction } from '../db.ts';
import type { RegionSetup } from '../region.ts';
import { checked, email, metadata, readBody } from './body.ts';
import { requireService } from './caller.ts';
import { AuthError } from './errors.ts';
import { hashPassword } from './passwords.ts';
import { changeUser, createUser, findUser, listUsers, toUser, type UserRow } from './users.ts';

// Strict, so that settings that aren't supported here fail, such as a ban.
const changesBody = z.strictObject({
  email: email.optional(),
  password: z.string().optional(),
  email_confirm: z.boolean().optional(),
  user_metadata: metadata.optional(),
  app_metadata: metadata.optional(),
});
const newUserBody = changesBody.extend({ id: z.uuid().optional(), email });
const deleteBody = z.object({ should_soft_delete: z.literal(false).optional() });

const count = (fallback: number) =>
  z
    .string()
    .optional()
    .transform((text) => Number(text || fallback))
    .pipe(z.int().min(1).max(1_000_000));
const pageQuery = z.object({ page: count(1), per_page: count(50) });
const userId = z.uuid('user_id must be an UUID');

export function adminRoutes(setup: RegionSetup): Hono {
  const routes = new Hono();

  routes.use(async (c, next) => {
    await requireService(setup, c);
    await next();
  });

  routes.get('/users', async (c) => {
    const { page, per_page: perPage } = checked(pageQuery, c.req.query());
    const users = await listUsers(setup.db, perPage, (page - 1) * perPage);
    const { rows } = await setup.db.query<{ total: number }>('select count(*)::int total from auth.users');
    const total = rows[0]!.total;
    const lastPage = Math.max(1, Math.ceil(total / perPage));
    const link = (to: number, rel: string) => `</admin/users?page=${to}&per_page=${perPage}>; rel="${rel}"`;
    const links = [...(page < lastPage ? [link(page + 1, 'next')] : []), link(lastPage, 'last')];
    c.header('x-total-count', String(total));
    c.header('link', links.join(', '));
    return c.json({ users: users.map(toUser), aud: 'authenticated' });
  });

  routes.post('/users', async (c) => {
    const { email_confirm, user_metadata, app_metadata, ...body } = await readBody(c, newUserBody);
    const user = await createUser(setup, {
      ...body,
      confirmed: email_confirm ?? false,
      metadata: user_metadata,
      appMetadata: app_metadata,
    });
    return c.json(toUser(user));
  });

  routes.get('/users/:id', async (c) => {
    const id = checked(userId, c.req.param('id'));
    return c.json(toUser(found(await findUser(setup.db, 'id', id))));
  });

  routes.put('/users/:id', async (c) => {
    const id = checked(userId, c.req.param('id'));
    const body = await readBody(c, changesBody);
    const changes = {
      email: body.email,
      passwordHash: body.password === undefined ? undefined : await hashPassword(setup, body.password),
      confirmed: body.email_confirm,
      metadata: body.user_metadata,
      appMetadata: body.app_metadata,
    };
    const changed = await inTransaction(setup.db, (tx) => changeUser(tx, id, changes));
    return c.json(toUser(found(changed)));
  });

  routes.delete('/users/:id', async (c) => {
    const id = checked(userId, c.req.param('id'));
    await readBody(c, deleteBody);
    const { rowCount } = await setup.db.query('delete from auth.users where id = $1', [id]);
    if (!rowCount) throw notFound();
    return c.json({});
  });

  return routes;
}

function found(user: UserRow | undefined): UserRow {
  if (!user) throw notFound();
  return user;
}

const notFound = () => new AuthError(404, 'user_not_found', 'User not found');

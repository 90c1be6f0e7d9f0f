import { Hono } from 'hono';
import { z } from 'zod';
import { inTransaction } from '../db.ts';
import type { RegionSetup } from '../region.ts';
import { email, metadata, readBody } from './body.ts';
import { requireUser } from './caller.ts';
import { AuthError } from './errors.ts';
import { flowFields, flowOf } from './flow.ts';
import type { Limits } from './limits.ts';
import { mailEmailChange } from './mails.ts';
import { hashPassword, isPassword } from './passwords.ts';
import { confirmsEmail } from './settings.ts';
import { changeUser, emailExistsError, findUser, toUser, type UserRow } from './users.ts';

// Strict, so that changes that aren't supported here fail, such as a new phone number.
const changeBody = z.strictObject({
  email: email.optional(),
  password: z.string().optional(),
  data: metadata.nullish(),
  ...flowFields,
});

export function ownUserRoutes(setup: RegionSetup, limits: Limits): Hono {
  const routes = new Hono();

  routes.get('/user', async (c) => c.json(toUser((await requireUser(setup, c)).user)));

  routes.put('/user', async (c) => {
    const body = await readBody(c, changeBody);
    const flow = flowOf(body);
    const { user, sessionId } = await requireUser(setup, c);
    const passwordHash = body.password === undefined ? undefined : await newHash(user, body.password);
    const newEmail = body.email === user.email ? undefined : body.email;
    if (newEmail && (await findUser(setup.db, 'email', newEmail))) throw emailExistsError();
    const mustConfirm = newEmail && confirmsEmail(setup);
    if (mustConfirm) limits.mail(newEmail, 'email_change');

    const changes = { passwordHash, metadata: body.data, email: mustConfirm ? undefined : newEmail };
    const changed = await inTransaction(setup.db, async (tx) => {
      if (mustConfirm) {
        await tx.query('update auth.users set email_change = $2 where id = $1', [user.id, newEmail]);
        await tx.query(`delete from auth.one_time_tokens where user_id = $1 and type = 'email_change'`, [
          user.id,
        ]);
      }
      return changeUser(tx, user.id, changes, sessionId);
    });
    if (!changed) throw new AuthError(404, 'user_not_found', 'User not found');
    if (mustConfirm) await mailEmailChange(setup, changed, { redirectTo: c.req.query('redirect_to'), flow });
    return c.json(toUser(changed));
  });

  async function newHash(user: UserRow, password: string): Promise<string> {
    const hash = await hashPassword(setup, password);
    if (await isPassword(setup, password, user.encrypted_password)) {
      const message = 'New password should be different from the old password.';
      throw new AuthError(422, 'same_password', message);
    }
    return hash;
  }

  return routes;
}

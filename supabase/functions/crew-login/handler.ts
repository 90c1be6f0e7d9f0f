import { z } from 'zod';
import { bodyOf, isRefusal, Refusal, type Env, type Handler } from '../_shared/answer.ts';
import { withoutAccents } from '../_shared/bank/payerText.ts';
import { serverClient, type Server } from '../_shared/clients.ts';
import { comparable, memberNamed } from '../_shared/crew/logins.ts';
import { ipAddressOf, limit, networkOf } from '../_shared/limits.ts';

const REFUSALS = {
  missing_fields: 'The business email, the name and the password are needed.',
  invalid_name: 'A name holds no *, %, _, ? or control characters.',
  business_not_found: 'No business has this email.',
  worker_not_found: 'Nobody in this business has this name.',
  wrong_password: 'This is not the password of this name.',
  deactivated: 'This member was deactivated.',
  auth_user_not_found: 'This member has no account any more.',
  rate_limited: 'Too many attempts.',
  auth_unavailable: 'The sign-in service does not answer.',
};
const refusal = (code: keyof typeof REFUSALS) => new Refusal(code, REFUSALS[code]);

/** These refusals count towards the limit, as somebody may be guessing. */
const GUESSED_WRONG = ['business_not_found', 'worker_not_found', 'wrong_password'];

const typed = z.string().trim().min(1).max(320);
const Login = z.object({ businessEmail: typed, crewUsername: typed, password: z.string().min(1) });
type Login = z.infer<typeof Login>;

/** Many type "jesus" for Jesús, and some keyboards add the accent for Jesus. iPhones type O’Brien for O'Brien. */
const plain = (name: string) => withoutAccents(comparable(name)).replace(/[‘’]/g, "'");

/**
 * Returns the e-mail address with which a member signs in. Members know only the business, their name and their
 * password.
 */
export const handler: Handler = async (request, env) => {
  const login = await bodyOf(request, Login).catch(() => null);
  if (!login) throw refusal('missing_fields');
  if (/[*%_?\p{Cc}\p{Cs}]/u.test(login.crewUsername)) throw refusal('invalid_name');
  if (/[\p{Cc}\p{Cs}]/u.test(login.businessEmail)) throw refusal('business_not_found');

  const server = serverClient(env);
  const takeBack = await countAttempt(server, request, login);
  try {
    const email = await findLogin(server, env, login, ipAddressOf(request));
    await takeBack();
    return Response.json({ success: true, email });
  } catch (error) {
    if (!(error instanceof Refusal && GUESSED_WRONG.includes(error.code))) await takeBack();
    throw error;
  }
};

/**
 * Counts the attempt, and throws after too many failures. Returns a function that uncounts the attempt: call it unless
 * the login was wrong. One of the limits counts a name's attempts from all networks. It is high, or strangers could
 * lock the member out.
 */
async function countAttempt(server: Server, request: Request, login: Login) {
  const window = { minutes: 15, code: 'crew_limit_reached' };
  const sender = networkOf(request);
  const name = [login.businessEmail.toLowerCase(), plain(login.crewUsername)];
  const counted = [
    await limit(server, { kind: 'crew_login_sender', subject: sender, most: 100, ...window }),
    await limit(server, {
      kind: 'crew_login',
      subject: JSON.stringify([...name, sender]),
      most: 10,
      ...window,
    }),
    await limit(server, { kind: 'crew_login_name', subject: JSON.stringify(name), most: 300, ...window }),
  ];
  return async () => {
    await Promise.all(counted.map((takeBack) => takeBack()));
  };
}

async function findLogin(server: Server, env: Env, login: Login, address: string | null): Promise<string> {
  const found = server.rpc('businesses_of_login', { p_email: login.businessEmail });
  const businessIds: string[] = (await found.throwOnError()).data;
  const refusals: unknown[] = [];
  for (const id of businessIds) {
    try {
      return await loginAt(id, server, env, login, address);
    } catch (error) {
      refusals.push(error);
    }
  }
  // The login was tried at each business with this e-mail address, and all have refused it. If one of them has a member
  // of this name, its reason is returned.
  const known = refusals.find((error) => !isRefusal(error, 'worker_not_found'));
  throw known ?? refusal(refusals.length ? 'worker_not_found' : 'business_not_found');
}

async function loginAt(
  businessId: string,
  server: Server,
  env: Env,
  login: Login,
  address: string | null,
): Promise<string> {
  const { crewUsername } = login;
  const member =
    (await memberNamed(server, businessId, crewUsername)) ??
    (await memberNamed(server, businessId, crewUsername, plain));
  if (!member) throw refusal('worker_not_found');

  const { data, error } = await server.auth.admin.getUserById(member.user_id);
  if (error?.status === 404) throw refusal('auth_user_not_found');
  if (!data.user?.email) throw refusal('auth_unavailable');
  await checkPassword(env, data.user.email, login.password, address);
  // Checked after the password, so that only the member learns this.
  if (!member.is_active) throw refusal('deactivated');
  return data.user.email;
}

async function checkPassword(
  env: Env,
  email: string,
  password: string,
  address: string | null,
): Promise<void> {
  // The sign-in service allows each IP address 30 tries in 5 minutes. So it is told the member's address. Otherwise it
  // would count the tries of all crews for our server's address.
  const headers = address ? { 'sb-forwarded-for': address } : undefined;
  // A separate client, as it acts for the member after the sign-in.
  const { auth } = serverClient(env, { headers });
  const { error } = await auth.signInWithPassword({ email, password });
  if (error?.status === 429) throw refusal('rate_limited');
  if (error?.code === 'invalid_credentials') throw refusal('wrong_password');
  if (error) throw refusal('auth_unavailable');
  await auth.signOut({ scope: 'local' });
}

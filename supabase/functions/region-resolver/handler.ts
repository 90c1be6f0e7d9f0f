import { z } from 'zod';
import { bodyOf, type Env, type Handler, logFault, Refusal } from '../_shared/answer.ts';
import { serverClient, type Server } from '../_shared/clients.ts';
import { limit, networkOf } from '../_shared/limits.ts';
import { postJson } from '../_shared/postJson.ts';
import { type Region, regionForCountry, REGIONS } from '../_shared/regions.ts';
import { seal, unseal } from '../_shared/sealed.ts';
import { hashOf } from '../_shared/siteSession.ts';

/** How long another region may take. The app waits 5 s in all, and two may be asked one after the other. */
const REGION_MS = 2000;
/**
 * How many e-mail addresses one network may ask about. A phone company's customers may share a network, and must not
 * keep each other out for long.
 */
const ADDRESSES_AN_HOUR = 100;
const QUESTION = 'account at';

const Email = z
  .string()
  .trim()
  .toLowerCase()
  .regex(/^[^\0]{1,320}$/);
const SignUp = z.object({ email: Email, country: z.string().trim().max(100) });
const Question = z.object({ email: z.string(), byAnyProvider: z.boolean() });
type Question = z.infer<typeof Question>;

/**
 * Tells the app which region has the account of an e-mail address, and chooses the region of new accounts. The app asks
 * the Australian project, which alone records sign-ups and knows the other projects' URLs.
 */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const { pathname, searchParams } = new URL(request.url);
  const action = pathname.split('/').at(-1)!;
  if (action === 'account') return Response.json(await answerRegion(request, env, server));

  const projects = REGIONS.map((region) => projectOf(env, region));
  const answer = (region: Region | undefined) => {
    if (!region) throw new Refusal('unknown', undefined, 404);
    return Response.json(projects.find((project) => project.region === region));
  };
  switch (action) {
    case 'config':
      return answer(REGIONS.find((code) => code === searchParams.get('region')?.toUpperCase()));
    case 'resolve': {
      const email = Email.safeParse(searchParams.get('email'));
      if (!email.success) throw new Refusal('invalid_request');
      await countAddress(request, server, email.data);
      return answer(await findRegion(env, server, email.data));
    }
    case 'register': {
      const { email, country } = await bodyOf(request, SignUp, 4096);
      await countAddress(request, server, email);
      const known = await findRegion(env, server, email);
      if (known) return answer(known);
      const region = regionForCountry(country);
      await server
        .from('sign_up_regions')
        .upsert({ email_hash: hashOf(email), region })
        .throwOnError();
      return answer(region);
    }
    default:
      throw new Refusal('invalid_request');
  }
};

/** The project's URL and key, from the same variables as in the app's builds. */
function projectOf(env: Env, region: Region) {
  const [url, anonKey] = [env(`EXPO_PUBLIC_${region}_URL`), env(`EXPO_PUBLIC_${region}_ANON_KEY`)];
  if (!url || !anonKey) throw new Refusal('server_misconfigured');
  return { region, url, anonKey };
}

/**
 * Keeps strangers from trying lists of e-mail addresses. The same address counts once, as each phone asks about it
 * whenever the app starts.
 */
async function countAddress(request: Request, server: Server, email: string): Promise<void> {
  const sender = networkOf(request);
  const hour = { minutes: 60 };
  const all = { kind: 'region_sender', subject: sender, most: ADDRESSES_AN_HOUR, ...hour };
  const takeBack = await limit(server, all);
  const same = { kind: 'region_address', subject: `${sender} ${hashOf(email)}`, most: 1, ...hour };
  await limit(server, same).catch(takeBack);
}

async function findRegion(env: Env, server: Server, email: string): Promise<Region | undefined> {
  const { data } = await server
    .from('sign_up_regions')
    .select('region')
    .eq('email_hash', hashOf(email))
    .maybeSingle()
    .throwOnError();
  const recorded = data?.region as Region | undefined;
  const hasAccount = (region: Region) => {
    // A sign-in with Google or Apple creates an account before the app knows the right region. So such an account
    // counts only in the recorded region.
    const question = { email, byAnyProvider: region === recorded };
    return region === 'AU' ? checkKnownHere(server, question) : askRegion(env, region, question);
  };
  const first = recorded ?? 'AU';
  if (await hasAccount(first)) return first;
  // A sign-up can end in another region than the recorded one, so the others are asked too.
  const others = REGIONS.filter((region) => region !== first);
  const answers = await Promise.all(
    others.map((region) =>
      hasAccount(region).catch((error) => {
        // Nearly all accounts are recorded. While a region is down, people must be able to join the others.
        logFault(error);
        return false;
      }),
    ),
  );
  return others.find((_region, index) => answers[index]);
}

async function askRegion(env: Env, region: Region, question: Question): Promise<boolean> {
  const url = `${projectOf(env, region).url}/functions/v1/region-resolver/account`;
  const sealed = await seal(env, QUESTION, question, 'SITE_KEY');
  const response = await postJson(url, { question: sealed }, undefined, AbortSignal.timeout(REGION_MS));
  return z.boolean().parse(await response.json());
}

/**
 * Tells the Australian project whether this region has the account. Strangers can't ask: only our projects have the key
 * that encrypts the question.
 */
async function answerRegion(request: Request, env: Env, server: Server): Promise<boolean> {
  const { question } = await bodyOf(request, z.object({ question: z.string() }), 4096);
  const { success, data } = Question.safeParse(await unseal(env, QUESTION, question, 'SITE_KEY'));
  if (!success) throw new Refusal('access_denied');
  return checkKnownHere(server, data);
}

async function checkKnownHere(server: Server, { email, byAnyProvider }: Question): Promise<boolean> {
  const { data } = await server
    .rpc('has_account', { p_email: email, p_by_any_provider: byAnyProvider })
    .throwOnError();
  return data;
}

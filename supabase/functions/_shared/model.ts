import { z } from 'zod';
import type { ModelUse } from '../model-consent/wire.ts';
import type { Env } from './answer.ts';
import type { Server } from './clients.ts';
import { postJson } from './postJson.ts';

/** A language model, spoken to in the "chat completions" protocol that most providers offer. */
export type Model = (instruction: string, content: object[], signal: AbortSignal) => Promise<string>;

const Completion = z.object({
  // Any other `finish_reason` means that the answer was cut short.
  choices: z.tuple([
    z.object({ finish_reason: z.literal('stop'), message: z.object({ content: z.string() }) }),
  ]),
});

const SETTINGS: Record<ModelUse, string> = {
  reading: 'READING_MODEL',
  matching: 'MATCHING_MODEL',
  help: 'HELP_MODEL',
};

/** The company that runs the models. Empty if the project has no models. */
export const modelCompany = (env: Env): string => (env('MODEL_URL') && env('MODEL_COMPANY')) || '';

/**
 * The uses for which the project has a model. Empty without the company's name, as members must agree to the company.
 */
export const modelUses = (env: Env): ModelUse[] =>
  (Object.keys(SETTINGS) as ModelUse[]).filter((use) => modelCompany(env) && env(SETTINGS[use]));

interface Project {
  server: Server;
  env: Env;
}

/** Whether the member lets the company have what they send. Null until they have answered. */
export async function consentOf(user_id: string, { server, env }: Project): Promise<boolean | null> {
  const consent = server
    .from('model_consents')
    .select('agreed')
    .match({ user_id, company: modelCompany(env) });
  return (await consent.maybeSingle().throwOnError()).data?.agreed ?? null;
}

/** Null if the project has no such model, or if the member hasn't agreed to send data to the model's company. */
export async function modelFor(use: ModelUse, member: string, project: Project): Promise<Model | null> {
  const { env } = project;
  if (!modelUses(env).includes(use) || !(await consentOf(member, project))) return null;
  const model = env(SETTINGS[use]);
  return async (instruction, content, signal) => {
    const messages = [
      { role: 'system', content: instruction },
      { role: 'user', content },
    ];
    const response = await postJson(
      `${env('MODEL_URL')}/chat/completions`,
      { model, messages },
      env('MODEL_KEY'),
      signal,
    );
    const answer = Completion.parse(await response.json()).choices[0].message.content;
    return answer.replace(/^```.*$/gm, '');
  };
}

/** Recognised by a file's first bytes, as a phone may call any picture a JPEG, and an e-mail any file a "stream". */
const FILE_TYPES: [string, (head: string) => boolean][] = [
  ['image/jpeg', (head) => head.startsWith('\xFF\xD8\xFF')],
  ['image/png', (head) => head.startsWith('\x89PNG')],
  ['image/gif', (head) => head.startsWith('GIF8')],
  ['image/webp', (head) => head.startsWith('RIFF') && head.startsWith('WEBP', 8)],
  ['application/pdf', (head) => head.includes('%PDF-')],
];

/** The type of a file that a model can read, else undefined. */
export function readableType(base64: string): string | undefined {
  const start = /^(?:[A-Za-z\d+/]{4}){0,256}/.exec(base64)![0];
  return FILE_TYPES.find(([, fits]) => fits(atob(start)))?.[0];
}

/** A picture or PDF as models take it. */
export function fileContent(base64: string, type: string): object {
  const url = `data:${type};base64,${base64}`;
  return type === 'application/pdf'
    ? { type: 'file', file: { filename: 'file.pdf', file_data: url } }
    : { type: 'image_url', image_url: { url } };
}

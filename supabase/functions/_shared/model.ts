import { z } from 'zod';
import type { Env } from './answer.ts';
import { postJson } from './postJson.ts';

/** A language model, spoken to in the "chat completions" protocol that most providers offer. */
export type Model = (instruction: string, content: object[], signal: AbortSignal) => Promise<string>;

const Completion = z.object({
  // Any other end means that the answer was cut short, and the last lines would be missing.
  choices: z.tuple([
    z.object({ finish_reason: z.literal('stop'), message: z.object({ content: z.string() }) }),
  ]),
});

/** The model that the setting names. Null for a project without one. */
export function modelFor(setting: 'READING_MODEL' | 'MATCHING_MODEL' | 'HELP_MODEL', env: Env): Model | null {
  const model = env(setting);
  if (!model || !env('MODEL_URL')) return null;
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

/** By their first bytes: phones call every picture a JPEG, and mails any file a "stream". */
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

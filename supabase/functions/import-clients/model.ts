import { z } from 'zod';
import type { Env } from '../_shared/answer.ts';
import { postJson } from '../_shared/postJson.ts';

/** A language model, spoken to in the "chat completions" protocol that most providers offer. */
export type Model = (instruction: string, content: object[], signal: AbortSignal) => Promise<string>;

const Completion = z.object({
  // Any other end means that the answer was cut short, and the last clients would be missing.
  choices: z.tuple([
    z.object({ finish_reason: z.literal('stop'), message: z.object({ content: z.string() }) }),
  ]),
});

/** The model that the setting names. Null for a project without one. */
export function modelFor(setting: 'READING_MODEL' | 'MATCHING_MODEL', env: Env): Model | null {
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

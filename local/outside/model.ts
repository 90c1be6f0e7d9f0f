import { z } from 'zod';
import type { Service } from '../region.ts';
import { textOfPdf, textOfPicture } from './printedText.ts';

const Part = z.discriminatedUnion('type', [
  z.object({ type: z.literal('text'), text: z.string() }),
  z.object({ type: z.literal('image_url'), image_url: z.object({ url: z.string() }) }),
  z.object({ type: z.literal('file'), file: z.object({ file_data: z.string() }) }),
]);
const Question = z.object({
  model: z.string(),
  messages: z.tuple([
    z.object({ role: z.literal('system'), content: z.string() }),
    z.object({ role: z.literal('user'), content: z.tuple([Part]) }),
  ]),
});

/**
 * Stands in for a language model, but understands nothing. It can read print, but no handwriting. If it is asked
 * whether two clients are the same, it always answers "unsure". So the local backend doesn't ask it, and leaves
 * `MATCHING_MODEL` unset.
 */
export const modelService: Service = async (request) => {
  if (new URL(request.url).pathname !== '/model/chat/completions') return refuse(404, 'Not found');
  const { success, data } = Question.safeParse(await request.json());
  if (!success) return refuse(400, 'Expected an instruction and one text, picture or file');
  try {
    return Response.json(completion(await answerTo(data.messages[1].content[0])));
  } catch {
    return refuse(400, 'The content could not be read');
  }
};

async function answerTo(part: z.infer<typeof Part>): Promise<string> {
  if (part.type === 'image_url') return textOfPicture(bytesOf(part.image_url.url));
  if (part.type === 'file') return textOfPdf(bytesOf(part.file.file_data));
  const cases = z.array(z.unknown()).parse(JSON.parse(part.text));
  return JSON.stringify(cases.map(() => 'unsure'));
}

export const completion = (content: string) => ({
  choices: [{ index: 0, finish_reason: 'stop', message: { role: 'assistant', content } }],
});

const bytesOf = (dataUrl: string) => Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64');
const refuse = (status: number, message: string) => Response.json({ error: { message } }, { status });

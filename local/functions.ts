import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { answerRequest, type Handler } from '../supabase/functions/_shared/answer.ts';
import { callerOf, TokenError } from './keys.ts';
import type { RegionSetup, Service } from './region.ts';

const background = new Set<Promise<unknown>>();

/** Waits for the work that functions do after their answers. */
export const backgroundWork = (): Promise<unknown> => Promise.allSettled(background);

// The hosted service has this global.
Object.assign(globalThis, {
  EdgeRuntime: {
    waitUntil(work: Promise<unknown>) {
      background.add(work);
      void work.finally(() => background.delete(work));
    },
  },
});

/** Runs `functions/NAME/handler.ts` for each request to /functions/v1/NAME, as the hosted service would. */
export function functionService(
  { keys, settings }: RegionSetup,
  project = join(import.meta.dirname, '../supabase'),
): Service {
  const openToAll = functionsWithoutToken(readFileSync(join(project, 'config.toml'), 'utf8'));

  return async (request) => {
    const url = new URL(request.url);
    const name = /^\/functions\/v1\/([a-z][a-z0-9-]*)(?=\/|$)/.exec(url.pathname)?.[1] ?? '';
    const file = join(project, 'functions', name, 'handler.ts');
    if (!name || !existsSync(file)) return refuse(404, 'Requested function was not found');

    if (!openToAll.has(name)) {
      try {
        await callerOf(request, keys.secret);
      } catch (error) {
        if (error instanceof TokenError) return refuse(401, 'Invalid JWT');
        throw error;
      }
    }

    const { handler } = (await import(pathToFileURL(file).href)) as { handler: Handler };
    // The path that functions see begins with their own name.
    url.pathname = url.pathname.replace('/functions/v1', '');
    return answerRequest(handler, new Request(url, request), (key) => settings[key]);
  };
}

const refuse = (code: number, message: string) => Response.json({ code, message }, { status: code });

/** The functions whose section of the project's configuration says `verify_jwt = false`. */
function functionsWithoutToken(config: string): Set<string | undefined> {
  const sections = config.split(/^\[/m).filter((section) => /^\s*verify_jwt\s*=\s*false\b/m.test(section));
  return new Set(sections.map((section) => /^functions\.([\w-]+)\]/.exec(section)?.[1]));
}

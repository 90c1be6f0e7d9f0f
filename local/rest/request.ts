import { parseBody, type Body } from './body.ts';
import { RestError } from './errors.ts';
import { parseQuery, type Query } from './query.ts';

type Method = 'GET' | 'HEAD' | 'POST' | 'PATCH' | 'DELETE';

/** A parsed request. Its names may not exist in the database. */
export interface Ask {
  method: Method;
  /** The table, or the function that is called. */
  name: string;
  isCall: boolean;
  query: Query;
  body?: Body;
  /** The answer must be one object, not a list. */
  wantsOne: boolean;
  wantsCount: boolean;
  wantsBody: boolean;
  /** The wishes of the header `Prefer`, such as `return` = "representation". */
  prefer: Map<string, string>;
}

const METHODS = ['GET', 'HEAD', 'POST', 'PATCH', 'DELETE'];
const ONE_OBJECT = 'application/vnd.pgrst.object+json';
const ANSWERED_TYPES = ['*/*', 'application/json', ONE_OBJECT];

export async function readRequest(request: Request): Promise<Ask> {
  const { pathname, searchParams } = new URL(request.url);
  const { method, headers } = request;
  const [, call, encodedName] = /^\/rest\/v1\/(rpc\/)?([^/]+)$/.exec(pathname) ?? [];
  const name = decode(encodedName);
  if (!name) throw new RestError(404, 'PGRST125', 'Invalid path specified in request URL');
  const isCall = call !== undefined;
  if (!METHODS.includes(method) || (isCall && (method === 'PATCH' || method === 'DELETE'))) {
    throw new RestError(405, 'PGRST117', `Unsupported HTTP method: ${method}`);
  }

  const schema = headers.get(isRead(method) ? 'accept-profile' : 'content-profile') ?? 'public';
  if (schema !== 'public') {
    const hint = 'Only the following schemas are exposed: public';
    throw new RestError(406, 'PGRST106', `Invalid schema: ${schema}`, null, hint);
  }
  const accept = headers.get('accept') ?? '*/*';
  if (!accept.split(/, */).some((type) => ANSWERED_TYPES.includes(type))) {
    throw new RestError(406, 'PGRST107', `None of these media types are available: ${accept}`);
  }

  const query = parseQuery(searchParams, isCall && isRead(method));
  const range = /^(\d+)-(\d*)$/.exec((method === 'GET' && headers.get('range')) || '');
  if (range) {
    const offset = Number(range[1]);
    query.rows.offset ??= offset;
    if (range[2]) query.rows.limit ??= Number(range[2]) - offset + 1;
  }
  const wishes = (headers.get('prefer') ?? '').split(',').map((wish) => wish.trim().split('='));
  const prefer = new Map(wishes.map(([wish = '', value = '']) => [wish, value]));
  return {
    method: method as Method,
    name,
    isCall,
    query,
    body: hasBody(method)
      ? parseBody((await request.text()) || (isCall ? '{}' : ''), searchParams.has('columns'))
      : undefined,
    wantsOne: accept === ONE_OBJECT,
    wantsCount: prefer.has('count'),
    wantsBody: method !== 'HEAD' && !(isCall && prefer.get('return') === 'minimal'),
    prefer,
  };
}

export const isRead = (method: string) => method === 'GET' || method === 'HEAD';

const hasBody = (method: string) => method === 'POST' || method === 'PATCH';

function decode(text = ''): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return '';
  }
}

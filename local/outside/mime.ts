// Reads the mails that we send from mailboxes.

interface Entity {
  headers: Record<string, string>;
  /** Empty unless this is a multipart. */
  parts: Entity[];
  content: Buffer;
}

export function readMime(text: string): Entity {
  const [head = '', ...rest] = text.split('\r\n\r\n');
  const headers = Object.fromEntries(
    head
      .replace(/\r\n[ \t]+/g, ' ')
      .split('\r\n')
      .map((line) => {
        const [, name, value] = /^([\w-]+): (.+)$/.exec(line) ?? [];
        if (!name || line.length > 998) throw new Error(`Not a header: ${line}`);
        return [name.toLowerCase(), decoded(value!)];
      }),
  );
  const body = rest.join('\r\n\r\n');
  const boundary = /^multipart\/.*boundary="(.+)"/.exec(headers['content-type'] ?? '')?.[1];
  if (!boundary) return { headers, parts: [], content: Buffer.from(body, 'base64') };
  const parts = `\r\n${body}`.split(`\r\n--${boundary}`);
  if (!parts.at(-1)!.startsWith('--')) throw new Error('A multipart has no end');
  return {
    headers,
    parts: parts.slice(1, -1).map((part) => readMime(part.replace(/^\r\n/, ''))),
    content: Buffer.of(),
  };
}

const decoded = (value: string) =>
  value
    .replace(/\?= =\?/g, '?==?')
    .replace(/=\?UTF-8\?B\?([\w+/=]+)\?=/g, (_word, base64: string) =>
      Buffer.from(base64, 'base64').toString(),
    );

/** The URL for unsubscribing by one tap, if both headers offer it (RFC 8058). */
export function oneClickUrlOf(headers: Record<string, string>): string | undefined {
  const valueOf = (wanted: string) =>
    Object.entries(headers).find(([name]) => name.toLowerCase() === wanted)?.[1] ?? '';
  if (valueOf('list-unsubscribe-post') !== 'List-Unsubscribe=One-Click') return undefined;
  return /^<(https?:\/\/[^<>\s]+)>$/.exec(valueOf('list-unsubscribe'))?.[1];
}

/** The parts with content, also those within multiparts. */
export const leavesOf = (entity: Entity): Entity[] =>
  entity.parts.length ? entity.parts.flatMap(leavesOf) : [entity];

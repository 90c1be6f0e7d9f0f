import { Buffer } from 'node:buffer';

const MOST_HEAD = 64 * 1024;
const DOWNLOAD_MS = 10_000;

/**
 * The sender of the raw mail at this URL, or null if the mail service hasn't verified their domain. The service's list
 * of headers isn't safe: if a header comes twice, it may hold the forged one.
 */
export async function vouchedSender(rawMailUrl: string): Promise<string | null> {
  const response = await fetch(rawMailUrl, { signal: AbortSignal.timeout(DOWNLOAD_MS) });
  if (!response.ok || !response.body)
    throw new Error(`The mail service answered ${response.status} for a mail`);
  let head = '';
  for await (const chunk of response.body) {
    head += Buffer.from(chunk).toString('latin1');
    if (END_OF_HEAD.test(head) || head.length > MOST_HEAD) break;
  }
  return senderIn(head.split(END_OF_HEAD)[0]!);
}

const END_OF_HEAD = /\r?\n\r?\n/;

export function senderIn(head: string): string | null {
  const fields = head.replace(/\r?\n[ \t]+/g, ' ').split(/\r?\n/);
  const valuesOf = (name: string) =>
    fields
      .filter((field) => field.toLowerCase().startsWith(`${name}:`))
      .map((field) =>
        field
          .slice(name.length + 1)
          .trim()
          .toLowerCase(),
      );

  const [from = '', ...others] = valuesOf('from');
  const [, address, domain] = /^(?:[^<>]*<)?([^\s<>@,;"]+@([a-z\d.-]+))>?$/.exec(from) ?? [];
  // The mail service writes the first such header. Any others came with the mail.
  const [findings = ''] = valuesOf('authentication-results');
  return address && !others.length && isVouched(findings, domain!) ? address : null;
}

/** Such as "amazonses.com; spf=pass (…) …; dkim=pass header.i=@gmail.com; dmarc=pass header.from=gmail.com;" */
function isVouched(findings: string, domain: string): boolean {
  // The findings contain texts that the sending server chose. A forger's server may have put a second verdict
  // (`dmarc=`) into them, or hidden one in quotation marks. So such findings prove nothing.
  const [dmarc, ...others] = [...findings.matchAll(/dmarc=(\w+)/g)];
  if (!findings.startsWith('amazonses.com;') || /["\\]/.test(findings) || !dmarc || others.length)
    return false;
  if (dmarc[1] !== 'none') return dmarc[1] === 'pass';
  // If the domain publishes no rule, each signature must be the domain's own.
  const signatures = [...findings.matchAll(/dkim=(\w+)(?: header\.[id]=(?:[^\s;@]*@)?([a-z\d.-]+))?/g)];
  return (
    signatures.length > 0 &&
    signatures.every(([, verdict, signer]) => verdict === 'pass' && `.${domain}`.endsWith(`.${signer}`))
  );
}

const PROVIDERS = correctionsOf({
  gmail: 'gmai gmial gamil gnail gmaill gmal',
  hotmail: 'hmail hotmal hotmial hotmai hotmil',
  outlook: 'outlok outlool outloo',
  yahoo: 'yaho yahooo yhoo',
  icloud: 'iclould icoud iclod',
});
const ENDINGS = correctionsOf({ com: 'con cmo comm cm om co vom xom' });

/** Maps each typo, and each right word, to the right word. */
function correctionsOf(typos: Record<string, string>): Map<string, string> {
  return new Map(
    Object.entries(typos).flatMap(([right, wrong]) =>
      [right, ...wrong.split(' ')].map((word) => [word, right]),
    ),
  );
}

/** Returns the corrected address if the domain of a large mail provider is mistyped, else null. */
export function suggestEmailCorrection(text?: string | null): string | null {
  const [, localPart, typedDomain] = /^(.+)@([a-z0-9.-]+)$/is.exec(text?.trim() ?? '') ?? [];
  if (!localPart || !typedDomain) return null;
  const domain = typedDomain.toLowerCase();
  const corrected = correctDomain(domain.split('.').filter(Boolean));
  return corrected && corrected !== domain ? `${localPart}@${corrected}` : null;
}

function correctDomain([first = '', ...rest]: string[]): string | null {
  if (rest.length === 0) {
    // The dot was left out.
    const provider = PROVIDERS.get(/^([a-z]+)com$/.exec(first)?.[1] ?? '');
    return provider ? `${provider}.com` : null;
  }
  const provider = PROVIDERS.get(first);
  if (!provider) return null;
  const [ending = ''] = rest;
  return [provider, ...(rest.length === 1 ? [ENDINGS.get(ending) ?? ending] : rest)].join('.');
}

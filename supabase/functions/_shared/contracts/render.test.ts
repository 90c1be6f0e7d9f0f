import { describe, expect, test } from 'vitest';
import { renderCancellationNotice } from './cancellationNotice.ts';
import { canonicalJson } from './canonicalJson.ts';
import { formatContractMoney } from './format.ts';
import { contractClosedText, contractCopyText, contractInviteText } from './messages.ts';
import { buildSnapshot, type RenderedContract, renderContract, renderUploadedContract } from './render.ts';
import type { StoredTerms } from './terms.ts';

const someTerms = ({ state = 'TX', ...fields }: StoredTerms & { state?: string } = {}): StoredTerms => ({
  language: 'en',
  business: { name: 'Dana  Lawns', address: '1 Main St', email: 'dana@example.com', phone: ' ' },
  client: { name: 'Gil Park', address: '9 Elm St', email: null, phone: '5125550111', state },
  serviceDescription: 'Mowing',
  frequency: 'Weekly',
  startDate: '2026-05-15',
  endDate: '2026-11-06',
  priceBasis: 'per_month',
  priceCents: 100,
  totalPriceCents: 550,
  payments: 6,
  includedVisits: 26,
  firstBillingDate: '2026-05-15',
  noticeDays: 30,
  included: 'Edging\r\n\n  Blowing ',
  ...fields,
});
const paragraphs = ({ sections }: RenderedContract, heading: string) =>
  sections.find((section) => section.heading === heading)?.paragraphs;
const textOf = (contract: RenderedContract) =>
  contract.sections.flatMap((each) => each.paragraphs).join('\n');

describe('the agreement', () => {
  test('names the parties and how to reach them', () => {
    expect(paragraphs(renderContract(someTerms()), 'Who this agreement is between')).toEqual([
      'This agreement is between Dana Lawns ("we", "us") and Gil Park ("you") for work at 9 Elm St.',
      'Dana Lawns. Contact: dana@example.com',
      'Gil Park. Contact: 5125550111',
    ]);
  });

  test('tells the price, its last installment and when each is due', () => {
    const contract = renderContract(someTerms());
    expect(paragraphs(contract, 'Price and payment')![0]).toBe(
      'The season price is $5.50, including applicable tax and mandatory fees, paid in 6 installments: 5 of $1.00 and the last of $0.50. Due dates: May 29, 2026, June 29, 2026, July 29, 2026, August 29, 2026, September 29, 2026, October 29, 2026.',
    );
    expect(paragraphs(contract, 'Ending early')![1]).toContain('valued at $0.21 per visit');
    expect(paragraphs(contract, 'The work')).toContain('Included: Edging; Blowing.');

    const clamped = renderContract(
      someTerms({ language: 'es', totalPriceCents: 300, payments: 3, firstBillingDate: '2026-01-31' }),
    );
    expect(paragraphs(clamped, 'Precio y pago')![0]).toMatch(
      /pagado en 3 cuotas de \$1\.00\. Fechas de vencimiento: 14 de febrero de 2026, 14 de marzo de 2026, 14 de abril de 2026\.$/,
    );
  });

  test('by the month but for no season names what the invoices ask for, and their due days', () => {
    const contract = renderContract(
      someTerms({ totalPriceCents: undefined, payments: 2, priceCents: 4500, invoicedCents: 4905 }),
    );
    expect(paragraphs(contract, 'Price and payment')![0]).toBe(
      'The season price is $98.10, including applicable tax and mandatory fees, paid in 2 installments of $49.05. Due dates: May 22, 2026, June 22, 2026.',
    );
  });

  test('of single visits counts them from the dates, and asks for no season price', () => {
    const contract = renderContract(
      someTerms({
        priceBasis: 'per_visit',
        includedVisits: null,
        endDate: '2026-05-29',
        priceCents: 120_000,
        invoicedCents: 129_900,
      }),
    );
    expect(paragraphs(contract, 'The work')![1]).toBe(
      'Includes 3 visits, normally once a week, from May 15, 2026 through May 29, 2026.',
    );
    expect(paragraphs(contract, 'Price and payment')!.join(' ')).toMatch(
      /^You pay \$1,299\.00 for each visit we complete\. .* due 7 calendar days after the visit/,
    );
    expect(paragraphs(contract, 'Ending early')![1]).toContain('valued at $1,299.00 per visit');
    expect(textOf(contract)).not.toContain('season price');
  });

  test.each([
    [0, 'en', ' (email or text is fine).'],
    [1, 'en', ", with 1 day's notice."],
    [2.6, 'en', ", with 3 days' notice."],
    [1, 'es', ' con 1 día de anticipación.'],
    [7, 'es', ' con 7 días de anticipación.'],
  ] as const)('can be ended with notice of %s days (%s)', (noticeDays, language, ending) => {
    const contract = renderContract(someTerms({ noticeDays, language }));
    const [notice] = paragraphs(contract, language === 'es' ? 'Terminar antes' : 'Ending early')!;
    expect(notice!.endsWith(ending)).toBe(true);
  });

  test.each(['TX', 'CA', 'FL', 'OH', 'NY', 'WA'])('says as much in Spanish as in English: %s', (state) => {
    const shape = (language: 'en' | 'es', priceBasis: 'per_month' | 'per_visit') => {
      const terms = someTerms({ state, language, priceBasis, excluded: 'Hedges', extraTerms: 'a\nb' });
      return [renderContract(terms), renderUploadedContract('', terms)].map(({ sections }) =>
        sections.map((section) => section.paragraphs.length),
      );
    };
    expect(shape('es', 'per_month')).toEqual(shape('en', 'per_month'));
    expect(shape('es', 'per_visit')).toEqual(shape('en', 'per_visit'));
  });

  test.each(['en', 'es'] as const)('counts one visit and one payment as one (%s)', (language) => {
    const [startDate, endDate] = ['2026-05-15', '2026-06-14'];
    const terms = { language, frequency: 'Quarterly', startDate, endDate, priceBasis: 'per_month' } as const;
    expect(textOf(renderContract(someTerms(terms)))).not.toMatch(
      /\b1 (?:visits|visitas|installments|cuotas)\b/,
    );
  });

  test('a stored draft without a single field, or with blank lists, still renders', () => {
    expect(renderUploadedContract(' ', {}).title).toBe('Service agreement');
    expect(renderUploadedContract(null, { language: 'es' }).title).toBe('Contrato de servicio');
    const bare = renderContract({ extraTerms: ' \n ' });
    expect(textOf(bare)).not.toMatch(/undefined|null|NaN/);
    expect(paragraphs(bare, 'Other terms')).toBeUndefined();
  });
});

describe("each state's rules", () => {
  test.each([
    ['CA', 'FIVE', 'FIFTH', 'TEN CALENDAR DAYS', 20],
    ['FL', 'THREE', 'THIRD', 'TEN CALENDAR DAYS', 20],
    ['OH', 'THREE', 'THIRD', 'TEN BUSINESS DAYS', 20],
    ['WA', 'THREE', 'THIRD', 'TEN BUSINESS DAYS', 18],
  ])('%s', (state, days, ordinal, refund, length) => {
    for (const contract of [
      renderContract(someTerms({ state })),
      renderUploadedContract('Ours', someTerms({ state })),
    ]) {
      const notice = paragraphs(contract, 'NOTICE OF CANCELLATION')!;
      expect(notice).toHaveLength(length);
      expect(notice.join()).toContain(`within ${days} BUSINESS DAYS`);
      expect(notice.join()).toContain(`within ${refund} following receipt`);
      expect(contract.acceptanceText).toContain(`MIDNIGHT OF THE ${ordinal} BUSINESS DAY`);
      expect(!!paragraphs(contract, 'Seller signature')).toBe(state === 'OH');
      expect(textOf(contract).includes('Signing date: recorded when accepted.')).toBe(state === 'CA');
    }
  });

  test('once it is signed, the notice names both days', () => {
    const dates = { transactionDate: '2026-07-01', deadline: '2026-07-09' };
    const { paragraphs: notice } = renderCancellationNotice('es', { name: 'Dana' }, dates, 'CA');
    expect(notice[1]).toBe('Fecha de la transacción: 1 de julio de 2026.');
    expect(notice[7]).toMatch(/ a Dana, A MÁS TARDAR A LA MEDIANOCHE DEL 9 de julio de 2026\.$/);
  });
});

test('money is written the same on every platform', () => {
  expect([123_456_789_00, 1050, -5, -0.4, 10.5, NaN].map((cents) => formatContractMoney(cents, '$'))).toEqual(
    ['$123,456,789.00', '$10.50', '-$0.05', '$0.00', '$0.11', '$0.00'],
  );
});

test('messages greet the client by first name and do without what is unknown', () => {
  expect(contractInviteText('en', ' Gil  Park', 'Dana', 'URL')).toBe(
    'Hi Gil, Dana sent you a service agreement to review and accept: URL',
  );
  expect(contractInviteText('es', null, ' ', 'URL')).toBe(
    'Hola, le enviamos un contrato de servicio para revisar y aceptar: URL',
  );
  expect(contractCopyText('en', 'Gil', null, 'URL', null)).toBe(
    'Hi Gil, thanks for accepting the agreement with us. Your copy: URL',
  );
  expect(contractCopyText('es', 'Gil', 'Dana', 'URL', '2026-07-09')).toMatch(
    /URL Puede cancelar sin penalidad hasta la medianoche del 9 de julio de 2026: /,
  );
  expect(contractClosedText('en', 'Gil', 'Dana', true, '2026-07-09')).toContain('will end on July 9, 2026.');
  expect(contractClosedText('es', 'Gil', 'Dana', true)).toContain(
    'terminará el día indicado en su aviso escrito.',
  );
  expect(contractClosedText('en', 'Gil', 'Dana', true, '2026-07-09', false)).not.toContain('Reply');
  expect(contractClosedText('en', 'Gil', '', false)).toContain('we withdrew the service agreement');
});

describe('what is fingerprinted', () => {
  test('has one form, however its fields were set', () => {
    expect(canonicalJson({ b: 1, a: [true, null, 'x', undefined], c: undefined })).toBe(
      '{"a":[true,null,"x",null],"b":1}',
    );
    expect([undefined, -0, NaN, 1e20].map(canonicalJson)).toEqual([
      'null',
      '0',
      'null',
      '100000000000000000000',
    ]);
  });

  test('escapes only what it must', () => {
    const text = '"\\/\b\t\n\f\r\u0001\u007f\u2028é\ud800';
    expect(canonicalJson(text)).toBe('"\\"\\\\/\\b\\t\\n\\f\\r\\u0001\u007f\u2028é\ud800"');
    expect(JSON.parse(canonicalJson({ [text]: text }))).toEqual({ [text]: text });
  });

  test('is the agreement with its version, language and source', () => {
    const terms = someTerms({ language: 'es' });
    expect(buildSnapshot('template', 'left out', terms)).toEqual({
      version: 'us_service_v1.5',
      language: 'es',
      source: 'template',
      ...renderContract(terms),
    });
    expect(buildSnapshot('upload', 'Ours', {})).toMatchObject({ language: 'en', title: 'Ours' });
  });
});

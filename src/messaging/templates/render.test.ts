/*
 * Pins down, row by row, how a text to a client is put together, from the owner's wording or the
 * standard one to the finished SMS. Most tests are tables: the rows hold the input and the exact
 * expected result, and one short body runs them all. The first tables go through
 * `renderMessageTemplate`; later ones cover the helpers around it, such as the cleaning of stored
 * wordings, invoice texts, segment counts and the choice of an arrival text. Nothing is mocked and
 * no state is shared, so the tests can run in any order.
 */
import { expect, test } from 'vitest';
import { businessClock, etaMessageRequest } from './arrivalText';
import { buildInvoiceSms } from './invoiceSms';
import { defaultMessageTemplate, renderMessageTemplate } from './render';
import { findUnsupportedPlaceholders } from '../../../supabase/functions/_shared/templates/fill';
import { smsSegmentCount } from '../../../supabase/functions/_shared/templates/segments';
import {
  MESSAGE_TEMPLATE_TYPES,
  normalizeMessageTemplates,
} from '../../../supabase/functions/_shared/templates/templateTypes';
import { autopayCardLine, messageAmount, sampleMessageVars } from './words';
import { messageDate } from '../../../supabase/functions/_shared/templates/dates';

/**
 * Has no `time`, so that rows can show what becomes of a wording that asks for one: "a las {time}"
 * goes as a whole.
 */
const booking = { service: 'mowing', business_name: 'B', date: 'Monday, 6 Oct' };

// Each row holds the type, the owner's wording or null for the standard one, the values and the
// expected text. A wording that comes out empty, like "  ,  {amount}" without an amount, gives way
// to the standard text. So does an invoice wording without a link. "Visita para cotizar" is
// translated in the standard text but stays as it is in the owner's.
test.each([
  [
    'booking_confirmation',
    null,
    booking,
    'Hi Ann, just confirming your mowing with B on Monday, 6 Oct. No action needed!',
  ],
  [
    'booking_confirmation',
    null,
    { ...booking, service: 'Visita para cotizar' },
    'Hi Ann, just confirming your Site visit with B on Monday, 6 Oct. No action needed!',
  ],
  [
    'eta_now',
    'Llego para su {service}.',
    { service: 'Visita para cotizar' },
    'Llego para su Visita para cotizar.',
  ],
  [
    'booking_confirmation',
    'On {date} (~{time}).',
    { ...booking, time: '09:00' },
    'On Monday, 6 Oct (~09:00).',
  ],
  ['invoice_send', null, { link: 'L' }, 'Hey Ann, here is your invoice: L'],
  ['invoice_send', 'Thanks {client_first_name}!', { link: 'L' }, 'Thanks Ann! L'],
  ['invoice_send', 'Thanks {client_first_name}!', { invoice_number: 7 }, 'Hey Ann, here is your invoice #7:'],
  ['day_before', '{service} is on {date}.', { ...booking, link: 'L' }, 'mowing is on.'],
  ['day_before', '  ,  {amount}', { client_first_name: ' ' }, 'Hi there, coming tomorrow.'],
  [
    'eta_now',
    'Hi {{ Client_First_Name }},, late ,  see you {time}',
    { time: 'soon' },
    'Hi Ann, late, see you soon',
  ],
  ['eta_now', '{time} – I’m close… {addr \n\n\n\nBye', {}, "I'm close...\n\nBye"],
  [
    'eta_now',
    'For {service}',
    { service: 'Tidy  up , {time} () $&', time: 'now' },
    'For Tidy  up , {time} () $&',
  ],
  ['eta_now', 'On my way to {address}, there at {time}', { time: '14:30' }, 'On my way, there at 14:30'],
  ['booking_confirmation', 'Vamos el {date} a las {time}.', booking, 'Vamos el Monday, 6 Oct.'],
  ['eta_now', 'Nos vemos el día {date}.', {}, 'Nos vemos el día.'],
  ['eta_now', 'Hi \u0001link\u0002', { link: 'L' }, 'Hi link'],
] as const)('%s worded %j', (type, own, vars, text) => {
  // "Ann" comes before `vars`, so that a row can replace her: the row with a blank name gets
  // "there".
  expect(renderMessageTemplate(type, { client_first_name: 'Ann', ...vars }, { [type]: own }, 'en')).toBe(
    text,
  );
});

test.each(['en', 'es'] as const)('every standard text in %s can be filled whole', (language) => {
  // The blank business name makes the sample's own name step in, so no placeholder is left without
  // a value.
  const vars = sampleMessageVars(language, ' ', '$');
  for (const type of MESSAGE_TEMPLATE_TYPES) {
    expect(findUnsupportedPlaceholders(type, defaultMessageTemplate(type, language))).toEqual([]);
    expect(renderMessageTemplate(type, vars, null, language)).toContain(vars.client_first_name);
  }
});

test('what a wording can’t fill is named once, as it is written', () => {
  // `{name}` occurs twice but is listed once, while `{amount}` and `{Amount}` count as two, since
  // the spelling is kept. Whole placeholders come first, then the pieces with a lone brace,
  // although "{service" stands before "{Amount}" in the text.
  const text = 'Hi {name} #{amount} {service and {{day}} x} {Amount} {name}';
  expect(findUnsupportedPlaceholders('day_before', text)).toEqual([
    '{name}',
    '{amount}',
    '{Amount}',
    '{service',
    'x}',
  ]);
});

test('of what is stored only known texts are kept, cut to their length', () => {
  // The blank text, the unknown key and the number are dropped. 600 letters become 500, and the
  // spaces around "b" stay.
  const stored = {
    invoice_send: '  ',
    foo: 'x',
    eta_now: 7,
    day_before: 'a'.repeat(600),
    composer_email_rain: ' b ',
  };
  expect(normalizeMessageTemplates(stored)).toEqual({
    day_before: 'a'.repeat(500),
    composer_email_rain: ' b ',
  });
});

// Letters of a name that would make the SMS costlier are replaced, as in "Zoë" to "Zoe". A name of
// which nothing remains becomes "there". Without a view link, the payment link P is used.
test.each([
  [{ clientName: 'Zoë' }, 'Hey Zoe, here is your invoice #7: V'],
  [{ clientName: 'Łu’Søren' }, "Hey Lu'Soren, here is your invoice #7: V"],
  [{ clientName: '美咲', viewUrl: null }, 'Hey there, here is your invoice #7: P'],
  [{ isQuote: true }, 'Hey Ann, here is your quote #7 from us: V'],
  [
    { emailAlsoSent: true },
    'Hey Ann, sent you an invoice via email. Here is the link in case it went to spam: V',
  ],
  [{ isReminder: true, emailAlsoSent: true }, 'Hi Ann, reminder: invoice #7 is now due. V'],
  [
    { businessName: 'Café', amount: '$5.00', templates: { invoice_send: '{business_name}: {amount}' } },
    'Café: $5.00 V',
  ],
])('the text of an invoice with %j', (fields, body) => {
  // `fields` comes last, so a row can replace any of these values.
  const request = { clientName: 'Ann', invoiceRef: '7', viewUrl: 'V', lastResortPayUrl: 'P', ...fields };
  // The links are one letter long and end each text, so the last character of `body` is the link
  // that was used.
  expect(buildInvoiceSms(request)).toEqual({ body, linksOnly: body.at(-1) });
});

// The limits follow the SMS alphabets. Plain text has 160 places, or 153 per part once it is
// split: 306 is 2 × 153, and 307 needs a third part. "€" takes two places, so 80 fill one segment.
// A single "ç" moves the whole text to 16-bit units, with 70 alone or 67 per part: 135 is one more
// than 2 × 67. "🌱" takes two such units.
test.each([
  ['a', 0, 0],
  ['a', 160, 1],
  ['a', 161, 2],
  ['a', 306, 2],
  ['a', 307, 3],
  ['€', 80, 1],
  ['€', 81, 2],
  ['Ç', 160, 1],
  ['ç', 70, 1],
  ['ç', 71, 2],
  ['ç', 135, 3],
  ['🌱', 35, 1],
  ['🌱', 36, 2],
])('%s, %i times, takes %i segments', (character, times, segments) => {
  expect(smsSegmentCount(character.repeat(times))).toBe(segments);
});

test.each([
  ['2025-10-06', 600, 'eta_now'],
  ['2025-10-06', 601, 'eta_later_today'],
  ['2025-10-06', null, 'eta_now'],
  ['2025-10-05', 600, 'booking_reminder'],
])('at 8 in Sydney, a visit on %s at minute %s is told by %s', (jobDate, startMinutes, type) => {
  // 21:00 UTC on the 5th is 08:00 on the 6th in Sydney, so the rows would fail if the day were
  // taken from UTC. Minute 600 is 10:00, exactly two hours ahead and still "now"; 601 is not.
  const now = businessClock('Australia/Sydney', new Date('2025-10-05T21:00Z'));
  const request = { ...now, jobDate, startMinutes, serviceFallback: '', arrival: '', localeTag: 'en-AU' };
  expect(etaMessageRequest(request).type).toBe(type);
});

test('values are put into words, or left out when they are none', () => {
  // 0 is a real amount, but an empty string is none, although `Number('')` would make it 0.
  expect([0, '1250.5', '', 'abc', null].map((amount) => messageAmount(amount, '$'))).toEqual([
    '$0.00',
    '$1250.50',
    '',
    '',
    '',
  ]);
  // The day is the one written, whatever the time after it: 23:00 UTC is already the 7th in
  // Sydney. 30 February doesn't exist and gives an empty text.
  expect(['2025-10-06T23:00Z', '2025-02-30'].map((day) => messageDate(day, 'en-US'))).toEqual([
    'Monday, Oct 6',
    '',
  ]);
  expect(autopayCardLine('https://x/$&')).toMatch(/: https:\/\/x\/\$&$/);
});

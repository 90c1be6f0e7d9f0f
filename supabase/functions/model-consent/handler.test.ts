import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { sendToUs } from '../../../local/outside/incomingMail.ts';
import { completion } from '../../../local/outside/model.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';
import type { ModelTerms } from './wire.ts';

const backend = freshBackend();
const MODEL = { path: '/model/chat/completions' };
const company = 'Sample Labs';
const business = people.owner.id;

const sql = async (text: string, ...values: unknown[]) =>
  (await backend.regions.AU.db.query(text, values)).rows;
const call = (name: string, body: object, who: PersonName = 'owner') =>
  callFunction(backend, who, name, body);
const answer = (agreed: boolean, who?: PersonName) =>
  call('model-consent', { consent: { company, agreed } }, who);

function set(name: string, value: string): void {
  const { settings } = backend.regions.AU;
  const before = settings[name] ?? '';
  settings[name] = value;
  onTestFinished(() => void (settings[name] = before));
}

beforeEach(async () => {
  backend.faults.reset();
  await sql('delete from model_consents where true');
});

test('a member answers once for each company', async () => {
  const terms = async (): Promise<ModelTerms> => call('model-consent', {});
  expect(await terms()).toEqual({ success: true, company, uses: ['reading'], agreed: null });
  expect(await answer(true)).toMatchObject({ agreed: true });
  expect(await call('model-consent', {}, 'office')).toMatchObject({ agreed: null });
  expect(await answer(false)).toMatchObject({ agreed: false });

  set('MODEL_COMPANY', 'Another AI');
  expect(await answer(true)).toMatchObject({ company: 'Another AI', agreed: null });
  set('MODEL_COMPANY', '');
  expect(await terms()).toMatchObject({ company: '', uses: [] });
});

test('crew are only asked for the help chat, as they can send nothing else', async () => {
  expect(await call('model-consent', {}, 'crew')).toMatchObject({ uses: [] });
  set('HELP_MODEL', 'stand-in');
  expect(await call('model-consent', {}, 'crew')).toMatchObject({ uses: ['help'] });
});

const photo = readFileSync(join(import.meta.dirname, '../extract-receipt/samples/receipt.jpg'));
const image = photo.toString('base64');
const aList = (source: object) => ({
  action: 'extract',
  target_user_id: business,
  sources: [{ label: 'List', ...source }],
});

async function checkDuplicates() {
  const data = 'Name,Address\nElsie Hart,3 Oak Rd\nE Hart,3 Oak Rd';
  const { session_id } = await call('import-clients', aList({ format: 'text', data }));
  return call('import-clients', { action: 'match', session_id });
}

/** The office has agreed to the model, but the receipts are the owner's. */
async function forwardReceipt() {
  await answer(true, 'office');
  const files = [{ name: 'receipt.jpg', type: 'image/jpeg', bytes: photo }];
  const [{ key }] = await sql('select routing_key as key from profiles where id = $1', business);
  const to = `expenses+au${key}@receipts.tavrel.example`;
  await sendToUs(backend.regions.AU, {
    from: people.office.email,
    to,
    subject: 'Blades',
    text: 'Attached',
    files,
  });
  return (await sql('delete from expenses returning amount, receipt_url'))[0];
}

interface Road {
  what: string;
  send: () => Promise<unknown>;
  without: object;
  reply: string;
  agreed: object;
}

const ROADS: Road[] = [
  {
    what: 'a receipt',
    send: () => call('extract-receipt', { image_base64: image }),
    without: { code: 'receipt_no_reader' },
    reply: 'Total: 7.00',
    agreed: { extraction: { amount: 7 } },
  },
  {
    what: 'a forwarded receipt',
    send: forwardReceipt,
    without: { amount: null, receipt_url: expect.stringMatching(/jpg$/) },
    reply: 'Total: 7.00',
    agreed: { amount: '7.00' },
  },
  {
    what: 'a statement',
    send: () => call('reconcile-statement', { fileBase64: image }),
    without: { code: 'reconcile_ai_unavailable' },
    reply: 'Document: statement\n2026-03-02 TRANSFER J SMITH +7.00',
    agreed: { unmatched: [{ amount: 7 }] },
  },
  {
    what: 'a photo of clients',
    send: () => call('import-clients', aList({ format: 'image', data: `data:image/jpeg;base64,${image}` })),
    without: { code: 'import_no_reader' },
    reply: 'Elsie Hart\t3 Oak Rd',
    agreed: { preview: { groups: [{ name: 'Elsie Hart' }] } },
  },
  {
    what: 'a pasted client list',
    send: () => call('import-clients', aList({ format: 'text', data: 'elsie at 3 oak rd, ring first' })),
    without: { preview: { groups: [{ name: 'elsie' }] } },
    reply: 'Name\tAddress\tNotes\nElsie\t3 Oak Rd\tring first',
    agreed: { preview: { groups: [{ name: 'Elsie', address_text: '3 Oak Rd' }] } },
  },
  {
    what: 'possible duplicates',
    send: checkDuplicates,
    without: { match: 'rules' },
    reply: '["same"]',
    agreed: { match: 'model' },
  },
  {
    what: 'a question about the app',
    send: () => call('help-assistant', { message: 'How do I import clients?' }),
    without: { response: expect.stringContaining('**Import a list**') },
    reply: '{"response": "Tap the plus."}',
    agreed: { response: 'Tap the plus.' },
  },
];

test.each(ROADS)('the model gets $what only while the member agrees', async (road) => {
  const { send, without, reply, agreed } = road;
  set('MATCHING_MODEL', 'stand-in');
  set('HELP_MODEL', 'stand-in');
  expect(await send()).toMatchObject(without);
  await answer(true);
  backend.faults.next(MODEL, { status: 200, body: completion(reply) });
  expect(await send()).toMatchObject(agreed);
  await answer(false);
  expect(await send()).toMatchObject(without);
  expect(backend.faults.requests(MODEL)).toHaveLength(1);
});

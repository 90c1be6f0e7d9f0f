import 'fake-indexeddb/auto';
import { randomUUID } from 'node:crypto';
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { __registerDialogHost, type DialogHost } from '@/core/dialogs';
import type { ContractTerms } from '../../../supabase/functions/_shared/contracts/terms';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { people } from '../../../tests/support/people';
import { aClient, aContract, aSeasonalPlan } from '../../../tests/support/records';
import type { Contract } from './contractRow';
import type { ContractResult } from './result';
import {
  businessHasAnyContract,
  contractDocumentUrl,
  createTemplateDraft,
  createUploadDraft,
  deleteDraft,
  type DraftChanges,
  listClientContracts,
  listContractEvents,
  type NewUploadDraft,
  probeContracts,
  updateDraft,
} from './store';

const backend = freshBackend();
const businessId = people.owner.id;
const MIB = 1024 * 1024;
const CONTRACTS = '/rest/v1/contracts';
const INSERT = { method: 'POST', path: CONTRACTS };

// The store doesn't look into the terms.
const terms = { template: 'us_service_v1', language: 'en' } as ContractTerms;
const client = aClient();
const newDraft = { businessId, clientId: client.id, seasonalPlanId: null, title: 'Mowing', terms };

function valueOf<Value>(result: ContractResult<Value>): Value {
  if (!result.ok) throw new Error(`Refused: ${result.code}`);
  return result.value;
}
const refused = (code: string) => ({ ok: false, code });

const listed = async () => valueOf(await listClientContracts(businessId, client.id));

/** Uploads a PDF of `bytes` bytes, which the fake decoder creates. */
const upload = (bytes = 9, fields: Partial<NewUploadDraft> = {}, tries?: DraftChanges[]) =>
  createUploadDraft(
    { ...newDraft, base64Pdf: String(bytes), fileName: 'terms.pdf', ...fields },
    (text) => new Uint8Array(Number(text)),
    tries,
  );

async function allPdfs(): Promise<string[]> {
  const { rows } = await backend.regions.AU.db.query('select name from storage.objects');
  return rows.map(({ name }) => name);
}
let earlierPdfs: string[] = [];

/** Stored since the test began. */
const storedPdfs = async () => (await allPdfs()).filter((path) => !earlierPdfs.includes(path));

const markSent = ({ id }: Contract) =>
  backend.regions.AU.db.query(`update contracts set status = 'sent' where id = $1`, [id]);

beforeAll(() => backend.insert('clients', [client]));
beforeEach(async () => {
  backend.faults.reset();
  await signInApp(backend, 'owner');
  await backend.regions.AU.db.query('delete from contracts');
  earlierPdfs = await allPdfs();
});

test.each([
  ['owner', 'one draft'],
  ['office', 'one draft'],
  ['crew', 'forbidden'],
  ['stranger', 'forbidden'],
] as const)('the %s writes a draft for a client: %s', async (who, expected) => {
  await signInApp(backend, who);
  const written = await createTemplateDraft(newDraft);
  const uploaded = await upload();
  if (expected === 'forbidden') {
    expect([written, uploaded.ok]).toEqual([refused('forbidden'), false]);
    expect([await listed(), await storedPdfs()]).toEqual([[], []]);
    return;
  }
  expect(valueOf(written)).toMatchObject({
    client_id: client.id,
    source: 'template',
    status: 'draft',
    terms,
  });
  expect(await listed()).toEqual([valueOf(uploaded), valueOf(written)]);
});

const ask = vi.fn<DialogHost>();
beforeEach(() => {
  ask.mockReset().mockResolvedValue(1);
  onTestFinished(__registerDialogHost(ask));
});

test('a draft changes only where told, and replaces a colleague’s only if the user says so', async () => {
  const plan = aSeasonalPlan({ client_id: client.id });
  await backend.insert('seasonal_plans', [plan]);
  const draft = valueOf(await createTemplateDraft({ ...newDraft, seasonalPlanId: plan.id }));
  const retitled = valueOf(await updateDraft(businessId, draft, { title: 'Hedges' }));
  expect(retitled).toMatchObject({ title: 'Hedges', terms, seasonal_plan_id: plan.id });

  // Even an unchanged title asks the user, who hasn't read the colleague's text.
  for (const title of ['Lawn', draft.title]) {
    expect(await updateDraft(businessId, draft, { title })).toEqual(refused('draft_changed'));
  }
  expect(await listed()).toEqual([retitled]);
  ask.mockResolvedValueOnce(0);
  const replaced = valueOf(await updateDraft(businessId, draft, { title: 'Lawn', seasonalPlanId: null }));
  expect(replaced).toMatchObject({ title: 'Lawn', seasonal_plan_id: null });
  expect(ask).toHaveBeenCalledTimes(3);

  await markSent(replaced);
  const [sent] = await listed();
  expect(await updateDraft(businessId, sent!, { title: 'Hedges' })).toEqual(refused('draft_changed'));
});

test('texts are cut to what the list can show, but never through an emoji', async () => {
  const title = `${'a'.repeat(159)}🌿${'b'.repeat(40)}`;
  const uploaded = valueOf(await upload(9, { title, fileName: 'n'.repeat(250) }));
  expect([uploaded.title, uploaded.document_name]).toEqual(['a'.repeat(159), 'n'.repeat(200)]);
});

test('a PDF of 10 MiB is stored, one more byte is not', async () => {
  const { document_path } = valueOf(await upload(10 * MIB));
  expect(document_path).toMatch(new RegExp(`^${businessId}/contracts/[0-9a-f]{32}\\.pdf$`));
  expect(await upload(10 * MIB + 1)).toEqual(refused('too_large'));
  expect(await storedPdfs()).toEqual([document_path]);
  const pdf = await fetch((await contractDocumentUrl(document_path!))!);
  expect((await pdf.arrayBuffer()).byteLength).toBe(10 * MIB);
});

test('a refused draft leaves no PDF, but one whose answer was lost keeps it', async () => {
  expect(await upload(9, { clientId: people.owner.id })).toEqual(refused('failed'));
  expect(await storedPdfs()).toEqual([]);

  backend.faults.next(INSERT, 'lost-answer');
  expect(await upload()).toEqual(refused('offline'));
  const [draft] = await listed();
  expect((await fetch((await contractDocumentUrl(draft!.document_path!))!)).ok).toBe(true);
});

test.each(['template', 'upload'] as const)(
  'a new draft of source %s is there once, however many answers are lost',
  async (source) => {
    const id = randomUUID();
    const tries: DraftChanges[] = [];
    const save = (title: string) => {
      const changes = { title, terms };
      tries.push(changes);
      return source === 'upload'
        ? upload(9, { id, ...changes }, tries)
        : createTemplateDraft({ ...newDraft, id, ...changes }, tries);
    };
    backend.faults.next(INSERT, 'lost-answer');
    expect(await save('Mowing')).toEqual(refused('offline'));
    backend.faults.next(INSERT, 'cut');
    expect(await save('Mowing and edging')).toEqual(refused('offline'));
    const saved = valueOf(await save('Mowing and hedges'));
    expect(await listed()).toEqual([saved]);
    expect(saved.title).toBe('Mowing and hedges');
    expect(await storedPdfs()).toEqual(source === 'upload' ? [saved.document_path] : []);
  },
);

test('after a lost answer a draft can be changed again', async () => {
  const draft = valueOf(await createTemplateDraft(newDraft));
  backend.faults.next({ method: 'PATCH', path: CONTRACTS }, 'lost-answer');
  expect(await updateDraft(businessId, draft, { title: 'Hedges' })).toEqual(refused('offline'));
  const changed = valueOf(await updateDraft(businessId, draft, { title: 'Hedges and lawn' }));
  expect(changed.title).toBe('Hedges and lawn');
  expect(ask).not.toHaveBeenCalled();
});

test('a draft is deleted with its PDF, unless it was sent meanwhile', async () => {
  const [draft, sent] = [valueOf(await upload()), valueOf(await upload())];
  await markSent(sent);
  expect(await deleteDraft(businessId, draft)).toEqual({ ok: true });
  expect(await deleteDraft(businessId, sent)).toEqual(refused('not_found'));
  expect(await storedPdfs()).toEqual([sent.document_path]);
  expect(await contractDocumentUrl(draft.document_path!)).toBeNull();
});

test('a business has contracts or not, and a contract its history from the start', async () => {
  expect(await businessHasAnyContract(businessId)).toBe(false);
  const contract = aContract({ client_id: client.id });
  await backend.insert('contracts', [contract]);
  await backend.insert('contract_events', [
    { contract_id: contract.id, kind: 'signed', created_at: '2026-03-02T10:00:00Z' },
    { contract_id: contract.id, kind: 'viewed', created_at: '2026-03-01T10:00:00Z' },
  ]);
  expect(await businessHasAnyContract(businessId)).toBe(true);
  expect(valueOf(await listContractEvents(contract.id)).map(({ kind }) => kind)).toEqual([
    'viewed',
    'signed',
  ]);
  backend.faults.next({ path: CONTRACTS }, 'cut', { times: Infinity });
  expect(await businessHasAnyContract(businessId)).toBeNull();
});

test('only a US business can have contracts, and a backend without them says so', async () => {
  const setCountry = (country: string) =>
    backend.regions.AU.db.query('update profiles set country = $1 where id = $2', [country, businessId]);
  const rpc = { path: '/rest/v1/rpc/contracts_available' };
  await setCountry('AU');
  expect(await probeContracts(businessId)).toBe('missing');
  await setCountry('US');
  expect(await probeContracts(businessId)).toBe('present');

  backend.faults.next(rpc, { status: 404, body: { code: 'PGRST202', message: 'no such function' } });
  expect(await probeContracts(businessId)).toBe('missing');
  backend.faults.next(rpc, 'cut', { times: Infinity });
  expect(await probeContracts(businessId)).toBe('unknown');
});

test('a missing table hides contracts, and a dead network is told as such', async () => {
  const draft = valueOf(await createTemplateDraft(newDraft));
  const everyWay = async () => [
    await listClientContracts(businessId, client.id),
    await createTemplateDraft(newDraft),
    await updateDraft(businessId, draft, { title: 'Hedges' }),
    await deleteDraft(businessId, draft),
  ];
  const missing = { status: 404, body: { code: 'PGRST205', message: 'no such table' } };
  const gone = backend.faults.next({ path: CONTRACTS }, missing, { times: Infinity });
  expect(await everyWay()).toEqual(['unavailable', 'unavailable', 'failed', 'failed'].map(refused));
  gone.release();
  backend.faults.next({ path: CONTRACTS }, 'cut', { times: Infinity });
  expect(await everyWay()).toEqual(Array(4).fill(refused('offline')));
});

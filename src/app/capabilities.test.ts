import { expect, test, vi } from 'vitest';
import { getRegion } from '@/core/backend/state';
import { setCachedBusinessId, setCachedCountry, setCachedRole, setCachedUserId } from '@/core/identity';
import { paymentSheetCapable } from './paymentSheet';
import { canPickDocuments } from '@/platform/documents';
import * as capabilities from './capabilities';

vi.mock('@/core/backend/state', { spy: true });
vi.mock('./paymentSheet', { spy: true });
vi.mock('@/platform/documents', { spy: true });

/** The features that the user is offered, such as "LinkBank Reconcile". */
function offered(userId = 'me'): string {
  const may = Object.entries({ ...capabilities }).filter(([, rule]) => rule(userId));
  const names = may.map(([name]) => name.replace(/^can/, ''));
  return names.sort().join(' ');
}

function signIn(role: string, region: 'AU' | 'US' | 'UK', country: string) {
  vi.mocked(getRegion).mockReturnValue(region);
  setCachedUserId('me');
  setCachedBusinessId('ours');
  setCachedRole(role);
  setCachedCountry(country);
}

const bank = 'LinkBank SeeBankFeedSample SeeBankFeedWalkthrough';

test.each([
  ['admin', 'AU', 'AU', `${bank} UseContracts`],
  ['admin', 'AU', 'NZ', 'UseContracts'],
  ['admin', 'US', 'US', `${bank} UseContracts isUsBankFeedBusiness`],
  ['admin', 'US', 'CA', 'LinkBank SeeBankFeedWalkthrough UseContracts'],
  ['admin', 'UK', 'GB', 'UseContracts'],
  ['office', 'US', 'US', 'SeeBankFeedWalkthrough UseContracts isUsBankFeedBusiness'],
  ['operator', 'AU', 'AU', ''],
] as const)('%s in region %s, country %s', (role, region, country, expected) => {
  vi.mocked(canPickDocuments).mockReturnValue(false);
  signIn(role, region, country);
  expect(offered()).toBe(expected);
});

test('what the build carries is offered to who may use it, and nothing to nobody', () => {
  vi.mocked(canPickDocuments).mockReturnValue(true);
  vi.mocked(paymentSheetCapable).mockReturnValue(true);
  signIn('office', 'UK', 'GB');
  expect(offered()).toBe('Reconcile UploadContractPdf UseContracts');

  vi.stubEnv('EXPO_PUBLIC_IN_PERSON_PAYMENT_USER_IDS', 'you, me');
  expect(offered()).toBe('Reconcile TakePayment UploadContractPdf UseContracts');
  signIn('operator', 'UK', 'GB');
  expect(offered()).toBe('Reconcile UploadContractPdf');

  signIn('admin', 'US', 'US');
  expect(offered('')).toBe('UploadContractPdf isUsBankFeedBusiness');
  vi.unstubAllEnvs();
});

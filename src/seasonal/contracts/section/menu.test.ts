import { expect, test } from 'vitest';
import { aContract } from '../../../../tests/support/records';
import { toContractRow } from '../contractRow';
import { actionsFor } from './menu';

const terms = { template: 'us_service_v1' };
const linked = { seasonal_plan_id: 'plan' };

test.each([
  ['a draft', {}, 'send edit delete'],
  ['a draft of a later template', { terms: { template: 'us_service_v2' } }, 'send delete'],
  ['a draft with an own PDF', { source: 'upload', terms: { template: 'upload' } }, 'send delete'],
  ['one that is sent', { status: 'sent' }, 'view resend link withdraw'],
  ['one that is signed', { status: 'signed' }, 'view copy link end'],
  ['one of this plan already', { status: 'signed', ...linked }, 'view copy end'],
  ['a sent PDF', { status: 'sent', source: 'upload' }, 'view resend withdraw'],
  ['one that is over', { status: 'cancelled' }, 'view'],
])('%s offers %s', (_case, fields, actions) => {
  const contract = toContractRow({ ...aContract({ client_id: 'c' }), terms, ...fields })!;
  expect(actionsFor(contract, 'plan').join(' ')).toBe(actions);
  expect(actionsFor(contract, null).join(' ')).toBe(actions.replace('link ', ''));
});

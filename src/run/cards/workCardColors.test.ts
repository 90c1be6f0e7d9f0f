import { expect, test } from 'vitest';
import { Colors } from '@/app/ui/theme';
import { CONTRACT_STATE_COLOR } from '@/seasonal/contracts/labels';
import { STAGE_COLOR } from '@/seasonal/screen/ui/stages';
import { getJobCardStatus } from './cardStatus';
import { quoteStatus } from './offerStatus';

test.each([
  ['a job to invoice', getJobCardStatus({ status: 'completed' }).badgeColor],
  ['a skipped job', getJobCardStatus({ status: 'skipped' }).badgeColor],
  [
    'a refund on its way',
    getJobCardStatus({ status: 'completed', payment_status: 'refund_pending' }).badgeColor,
  ],
  ['a quote without an answer', quoteStatus({ status: 'sent' }, false, false).badgeColor],
  ['a season without an answer', STAGE_COLOR.sent],
  ['a contract without a signature', Colors[CONTRACT_STATE_COLOR.sent]],
])('%s has the amber badge of all that waits', (_what, color) => {
  expect(color).toBe(Colors.warningText);
});

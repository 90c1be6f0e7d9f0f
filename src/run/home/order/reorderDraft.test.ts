import { expect, test } from 'vitest';
import { newDraft, withDrop, withLock } from './reorderDraft';

test('a drop that puts a later lock before an earlier one is refused, also when the lock is not saved yet', () => {
  const draft = withLock(newDraft([{ id: 'a', fixed_start_time: '09:00' }, { id: 'b' }]), 'b', '12:00');
  expect(withDrop(draft, draft.rows.toReversed())).toMatchObject({
    rows: [{ id: 'a' }, { id: 'b' }],
    noticeKey: 'lockJobs.dropRefused',
  });
});

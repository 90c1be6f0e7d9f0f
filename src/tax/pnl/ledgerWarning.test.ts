import { expect, test } from 'vitest';
import { appendReportCsvWarning } from './ledgerWarning';

test('the warning is the last row of a file, as wide as the others', () => {
  const csv = appendReportCsvWarning('Date,Client,Total\n2025-04-10,Ada,40.00\n\n', 4, true);
  expect(csv).toMatch(
    /^Date,Client,Total\n2025-04-10,Ada,40\.00\n"REPORT WARNING","[^"]*This period includes refunds[^"]*",,\n$/,
  );
});

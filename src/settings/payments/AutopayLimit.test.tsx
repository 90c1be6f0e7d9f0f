import { cleanup, fireEvent, render } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, expect, test } from 'vitest';
import { field, type } from '../../../tests/support/fields';
import { formOf } from '../screen/load';
import { AutopayLimit } from './AutopayLimit';

afterEach(cleanup);

function Limit() {
  const [profile, setProfile] = useState(formOf({}));
  return <AutopayLimit {...{ profile, setProfile }} />;
}

test.each([
  ['30', '30', '50'],
  ['20000', '20000', '10000'],
  ['1.2.3', '1.23', '50'],
  ['$350.5x', '350.5', '350.5'],
  ['250,50', '250,50', '250.50'],
  ['1,250', '1,250', '1250'],
  ['٣٥٠٫٥', '350.5', '350.5'],
  ['', '', ''],
])('a limit typed as "%s" reads "%s", and "%s" once the field is left', (typed, read, left) => {
  render(<Limit />);
  type('AutoPay Limit', typed);
  expect(field('AutoPay Limit').value).toBe(read);
  fireEvent.blur(field('AutoPay Limit'));
  expect(field('AutoPay Limit').value).toBe(left);
});

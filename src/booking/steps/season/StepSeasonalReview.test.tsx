import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { setCachedCountry } from '@/core/identity';
import { setClock } from '../../../../tests/support/clock.ts';
import { StepSeasonalReview, type StepSeasonalReviewProps } from './StepSeasonalReview';

/** Renders the step, and returns the list of its calls to the host. */
function show(props: Partial<StepSeasonalReviewProps> = {}): string[] {
  const told: string[] = [];
  const tell = (what: string) => () => void told.push(what);
  render(
    <StepSeasonalReview
      clientName="Uma Reed"
      serviceName="Mowing"
      scopeLines={['Mowing']}
      frequency="Weekly"
      firstVisit="2026-03-02"
      firstVisitTime="~08:10"
      finish="2026-06-02"
      visitPriceCents={4750}
      billingDay={1}
      currencySymbol="$"
      seriesCheck="ready"
      onBillingDayChange={(day) => told.push(`bill on ${day}`)}
      onAddSeries={tell('add')}
      onKeepSeries={tell('keep')}
      onRetrySeries={tell('retry')}
      onEditFirstVisit={tell('first visit')}
      onEditFinish={tell('finish')}
      onBack={tell('back')}
      onSend={tell('send')}
      onBookNow={tell('book')}
      {...props}
    />,
  );
  return told;
}

const pressAll = () => screen.getAllByRole('button').forEach((button) => fireEvent.click(button));

beforeEach(() => {
  setClock('2026-02-20T08:00[America/Chicago]');
  setCachedCountry('US');
});
afterEach(cleanup);

test('shows what the client agrees to', () => {
  show({ scopeLines: ['Mowing', 'Edges'], notes: ' Back lawn too ' });
  const figures = ['$221.67', '$665', '$47.50', '2 × $221.67, then $221.66', '1 Apr – 1 Jun'];
  const words = [
    /what Uma will see/,
    /^The price includes Sales Tax/,
    'Each visit: Mowing + Edges',
    'Mon 2 Mar · ~08:10',
    'Back lawn too',
  ];
  for (const text of [...figures, ...words, '14 visits']) screen.getByText(text);
  // Who hasn't scrolled must know that the price includes the tax.
  expect(document.body.textContent).toMatch(/The price includes Sales Tax.*Each month/);

  cleanup();
  setCachedCountry('GB');
  show({ visitPriceCents: 4500 });
  screen.getByText('3 × $210');
  expect(screen.queryByText(/^The price includes/)).toBeNull();
  expect(screen.queryByText(/Each visit|What’s included/)).toBeNull();
});

const CARD = ['first visit', 'finish', 'bill on 1', 'bill on 15'];
const seriesNotice = 'Uma already has weekly Mowing.';

test.each<[string, Partial<StepSeasonalReviewProps>, string[]]>([
  ['all is well', {}, [...CARD, 'send', 'back', 'book']],
  ['the check is running', { seriesCheck: 'loading' }, [...CARD, 'back']],
  ['it has failed', { seriesCheck: 'unknown', seriesChoice: 'add' }, [...CARD, 'retry', 'back']],
  ['there is a series', { seriesNotice }, [...CARD, 'add', 'keep', 'back']],
  [
    'another is wanted',
    { seriesNotice, seriesChoice: 'add' },
    [...CARD, 'add', 'keep', 'send', 'back', 'book'],
  ],
  ['the season is too small', { visitPriceCents: 0 }, [...CARD, 'back']],
  ['it is being booked', { loading: true, seriesNotice, seriesChoice: 'add' }, []],
  ['it has no finish', { finish: '' }, ['back']],
])('what can be done when %s', (_case, props, expected) => {
  const told = show(props);
  pressAll();
  expect(told).toEqual(expected);
});

test.each([
  [{}, 'No signal'],
  [{ finish: '2027-03-03' }, /up to a year/],
  [{ visitPriceCents: 0 }, /too small to split/],
  [{ firstVisit: '2026-01-05' }, /already have been due/],
])('a problem of the season comes before the wizard’s error: %j', (props, name) => {
  show({ error: 'No signal', ...props });
  screen.getByRole('alert', { name });
});

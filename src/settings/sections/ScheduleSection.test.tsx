import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { field, type } from '../../../tests/support/fields';
import { useSettingsStore } from '../screen/useSettingsStore';
import { ScheduleSection } from './ScheduleSection';

function Section() {
  const { store, settings } = useSettingsStore();
  return (
    <ScheduleSection
      {...settings}
      {...store}
      onUpdateDay={store.updateScheduleDay}
      setProfile={store.editProfile}
    />
  );
}

const flip = (name: string) => fireEvent.click(screen.getByRole('switch', { name }));

test('times are put in order when the owner leaves them, and what isn’t one stays as typed', () => {
  render(<Section />);
  type('Start of Day', '645');
  expect(field('Start of Day').value).toBe('645');
  fireEvent.blur(field('Start of Day'));
  expect(field('Start of Day').value).toBe('06:45');
  type('Briefing Time', '13pm');
  fireEvent.blur(field('Briefing Time'));
  expect(field('Briefing Time').value).toBe('13pm');
  flip('Morning Briefing');
  expect(screen.queryByRole('textbox', { name: 'Briefing Time' })).toBeNull();
});

test('each day has its hours, which can be typed while it is worked', () => {
  render(<Section />);
  flip('Customise Days');
  type('Monday, hrs', '6,5');
  flip('Sunday');
  expect(['Sunday, hrs', 'Monday, hrs', 'Tuesday, hrs'].map((name) => field(name).value)).toEqual([
    '7',
    '6,5',
    '7',
  ]);
  expect([field('Sunday, hrs').readOnly, field('Monday, hrs').readOnly]).toEqual([true, false]);
});

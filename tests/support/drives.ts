import { planDayLegs } from '../../src/utils/mileage/dayPlan.ts';
import { home, kmNorth } from './runs.ts';

export const drivenOn = '2026-10-04';

/** Home, the jobs in this order, and home again */
export const planOf = (...ids: string[]) =>
  planDayLegs({
    driverId: 'dee',
    date: drivenOn,
    tz: 'Australia/Sydney',
    start: { point: home, label: 'Home' },
    useStart: true,
    jobs: ids.map((id, index) => ({
      id,
      status: 'completed',
      sort_order: index,
      created_at: null,
      scheduled_time: null,
      duration_minutes: null,
      ...kmNorth(10 * (index + 1)),
      label: `Client ${id}`,
      purpose: 'Mowing',
    })),
    visits: {},
    homeOffice: null,
    dayOver: true,
  });

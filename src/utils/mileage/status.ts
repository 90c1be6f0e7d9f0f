import { storage } from '@/platform/storage';
import { isAutoTimerEnabled } from '@/timer/autoTimer';
import { isRecorderOptedIn, locationServicesOn, recorderStatus } from './recorder/gate';
import { AUTO_TIMER_BY_MILEAGE_KEY, MILEAGE_ON_KEY } from './recorderKeys';

export interface MileageStatus {
  /** "lookup": trips use road distances, as this build or phone can't record. */
  kind: 'off' | 'lookup' | 'on' | 'attention';
  /** What the owner has to fix. Only with "attention" */
  cause?: 'permission' | 'location_off' | 'auto_timer_off';
  /** Whether this phone can record drives at all */
  canRecord: boolean;
  /** Only with "auto_timer_off": the job timer was once switched on together with mileage. */
  autoTimerWasOnByMileage?: true;
}

/** What the status needs of the phone. Tests give their own. */
export const realStatusDeps = {
  recorderStatus,
  optedIn: isRecorderOptedIn,
  servicesOn: locationServicesOn,
  autoTimerOn: isAutoTimerEnabled,
  getItem: storage.get,
};
type StatusDeps = typeof realStatusDeps;

/** Never throws. */
export const readMileageStatus = (deps = realStatusDeps): Promise<MileageStatus> =>
  findStatus(deps).catch(() => ({ kind: 'off', canRecord: false }));

async function findStatus(deps: StatusDeps): Promise<MileageStatus> {
  const gate = await deps.recorderStatus();
  if (gate === 'flag_off' || gate === 'binary_lacks') {
    const isOn = (await deps.getItem(MILEAGE_ON_KEY)) === '1';
    return { kind: isOn ? 'lookup' : 'off', canRecord: false };
  }
  const attention = (cause: MileageStatus['cause']): MileageStatus => ({
    kind: 'attention',
    cause,
    canRecord: true,
  });
  if (!(await deps.optedIn())) return { kind: 'off', canRecord: true };
  if (gate === 'no_permission') return attention('permission');
  if (!(await deps.servicesOn())) return attention('location_off');
  if (await deps.autoTimerOn()) return { kind: 'on', canRecord: true };
  const wasOnByMileage = !!(await deps.getItem(AUTO_TIMER_BY_MILEAGE_KEY).catch(() => null));
  return { ...attention('auto_timer_off'), ...(wasOnByMileage && { autoTimerWasOnByMileage: true }) };
}

import { keep, readKept } from '../simulatedPhone/kept';
import type { LocalNotice, LocalNotifications } from './types';

const KEPT_NOTICES = 100;

const isPlanned = ({ atMs }: { atMs: number }) => atMs > Date.now();
const idsOf = (notices: LocalNotice[]) => notices.map(({ id }) => id);

function put(notice: LocalNotice, atMs: number): void {
  const others = readKept('notices').filter(({ id }) => id !== notice.id);
  keep('notices', [...others, { ...notice, atMs }].slice(-KEPT_NOTICES));
}

/** A browser only stores the notices. */
export const localNotifications: LocalNotifications = {
  readPermission: async () => ({ granted: true }),
  async ensureQuietChannel() {},
  async setLoudChannel() {},
  async setChannel() {},
  post: async (notice) => put(notice, Date.now()),
  plan: async (notice, atMs) => put(notice, atMs),
  plannedIds: async () => idsOf(readKept('notices').filter(isPlanned)),
  async cancelPlanned(id) {
    keep(
      'notices',
      readKept('notices').filter((notice) => notice.id !== id || !isPlanned(notice)),
    );
  },
  shownIds: async () => idsOf(readKept('notices').filter((notice) => !isPlanned(notice))),
  async dismiss(id) {
    keep(
      'notices',
      readKept('notices').filter((notice) => notice.id !== id || isPlanned(notice)),
    );
  },
  showWhileInFront() {},
};

import { getRegion } from '@/core/backend/state';
import { exclusively } from '@/platform/lock';
import { storage } from '@/platform/storage';

interface Kind<Value> {
  isOf: (businessId: string, stored: unknown) => stored is Value;
  /** The error for a stored record that `isOf` refuses. */
  invalid: () => Error;
}

/**
 * One record for each region and business, which stays after a sign-out. Tasks run one after another, in the order of
 * the calls; one that fails doesn't stop the next.
 */
export const deviceRecord =
  <Value>(prefix: string, kind: Kind<Value>) =>
  <T>(businessId: string, task: (slot: ReturnType<typeof slotAt<Value>>) => Promise<T>): Promise<T> => {
    const slot = slotAt(`${prefix}.${getRegion()}.${businessId}`, businessId, kind);
    return exclusively(prefix, () => task(slot));
  };

function slotAt<Value>(key: string, businessId: string, { isOf, invalid }: Kind<Value>) {
  const remove = () => storage.remove(key);

  /** Throws only if the phone's storage fails. What is wrong with the record itself is returned as `flaw`. */
  async function look(): Promise<{ value?: Value; flaw?: unknown }> {
    const text = await storage.get(key);
    if (text === null) return {};
    try {
      const stored: unknown = JSON.parse(text);
      return isOf(businessId, stored) ? { value: stored } : { flaw: invalid() };
    } catch (flaw) {
      return { flaw };
    }
  }

  return {
    look,
    remove,
    write: (value: Value) => storage.set(key, JSON.stringify(value)),
    read: async (): Promise<Value | null> => {
      const { value = null, flaw } = await look();
      if (flaw) throw flaw;
      return value;
    },
    removeIfUnreadable: async (): Promise<void> => {
      if ((await look()).flaw) await remove();
    },
  };
}

import { createStore, type UseStore } from 'idb-keyval';

/** Calls fail so once the phone has ended Safari's database process, as it does while the app is in the background. */
const LOST = /^(InvalidState|Unknown)Error/;

/**
 * A store in IndexedDB that ends each transaction at once. Safari freezes a page that is left, with its open
 * transactions, and these would block the app when it is opened again.
 */
export function openStore(database: string, name: string): UseStore {
  let transact = createStore(database, name);
  let isConnected = false;
  return async (mode, callback) => {
    async function run() {
      const answer = await transact(mode, (store) => {
        const result = callback(store);
        // The transaction takes no request after this. So `update` of `idb-keyval` fails: it writes what it has read.
        store.transaction.commit();
        return result;
      });
      isConnected = true;
      return answer;
    }
    try {
      return await run();
    } catch (error) {
      if (!LOST.test(String(error))) throw error;
      if (isConnected) {
        isConnected = false;
        connectAnew();
        transact = createStore(database, name);
      }
      return run();
    }
  };
}

/** Safari connects a page to its databases only once. A frame in the page gets a connection of its own. */
function connectAnew(): void {
  const frame = document.createElement('iframe');
  frame.hidden = true;
  document.body.append(frame);
  const { indexedDB } = frame.contentWindow as Window & typeof globalThis;
  Object.defineProperty(globalThis, 'indexedDB', { value: indexedDB, configurable: true });
}

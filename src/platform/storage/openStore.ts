import { createStore, type UseStore } from 'idb-keyval';

/**
 * A store in IndexedDB that ends each transaction at once. Safari freezes a page that is left, with its open
 * transactions, and these would block the app when it is opened again.
 */
export function openStore(database: string, name: string): UseStore {
  const use = createStore(database, name);
  return (mode, callback) =>
    use(mode, (store) => {
      const result = callback(store);
      // The transaction takes no request after this. So `update` of `idb-keyval` fails: it writes what it has read.
      store.transaction.commit();
      return result;
    });
}

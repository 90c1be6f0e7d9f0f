/** By number, the functions that ask the page's open modals to close. Higher numbers opened later, and lie on top. */
const modals = new Map<number, () => void>();
const listeners = new Set<() => void>();
let latest = 0;

export const openModals = {
  count: () => modals.size,
  closeTop: () => modals.get(Math.max(...modals.keys()))?.(),
  nextNumber: () => (latest += 1),
  add(number: number, close: () => void): () => void {
    modals.set(number, close);
    tell();
    return () => {
      modals.delete(number);
      tell();
    };
  },
  onChange(listener: () => void): () => void {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  },
};

const tell = () => listeners.forEach((listener) => listener());

// Gives the browser a location. Import this before the app, which looks for it as it loads.

type Watch = [onPosition: PositionCallback, onError?: PositionErrorCallback | null];

const watches = new Map<number, Watch>();
let count = 0;
let place = { latitude: 0, longitude: 0 };

/** A browser may first say that it has no position, and then give one. */
const tell = ([onPosition, onError]: Watch) => {
  onError?.({ code: 2 } as GeolocationPositionError);
  onPosition({ coords: { ...place, accuracy: 10, speed: null } } as GeolocationPosition);
};

Object.defineProperty(navigator, 'geolocation', {
  configurable: true,
  value: {
    watchPosition(...watch: Watch) {
      const id = ++count;
      watches.set(id, watch);
      queueMicrotask(() => watches.has(id) && tell(watch));
      return id;
    },
    clearWatch: (id: number) => watches.delete(id),
    getCurrentPosition: (onPosition: PositionCallback) => tell([onPosition]),
  },
});
Object.defineProperty(navigator, 'permissions', { value: { query: async () => ({ state: 'granted' }) } });

export function movePhoneTo(lat: number, lng: number): void {
  place = { latitude: lat, longitude: lng };
  [...watches.values()].forEach(tell);
}

export const closePage = () => watches.clear();

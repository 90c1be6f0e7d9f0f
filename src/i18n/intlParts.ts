import { repairedSplit, type Constructor, type Memory } from './missingParts';

// On some phones `formatToParts` leaves out the weekday, the month, the year or "pm". Code that reads dates from their
// parts then fails, in libraries too. So `index.ts` loads this file before all others. It checks once, and repairs
// `formatToParts` for the whole process if parts are missing.

type Options = Intl.DateTimeFormatOptions;

export interface BrokenParts {
  weekday: boolean;
  month: boolean;
  dayPeriod: boolean;
  numeric: boolean;
}

export interface IntlPartsRepair {
  broken: BrokenParts;
  /** Whether the constructor was replaced too, to remember each formatter's options. */
  ctor: boolean;
}

const PROBE = Date.UTC(2026, 10, 2, 22, 30, 7);

let repair: IntlPartsRepair | undefined;
let undo: (() => void) | undefined;

/** Undefined while the platform's own parts are in use. */
export const intlPartsRepairState = (): IntlPartsRepair | undefined => repair;

const platformConstructor = (): Constructor | undefined => globalThis.Intl?.DateTimeFormat;

function probeIntlParts(constructor = platformConstructor()): BrokenParts | undefined {
  if (!constructor) return undefined;
  const lacks = (type: Intl.DateTimeFormatPartTypes, options: Options) => {
    try {
      const formatter = new constructor('en-AU', { timeZone: 'UTC', ...options });
      return !formatter.formatToParts(PROBE).some((part) => part.type === type);
    } catch {
      return true;
    }
  };
  return {
    weekday: lacks('weekday', { weekday: 'short' }),
    month: lacks('month', { month: 'short' }),
    dayPeriod: lacks('dayPeriod', { hour: 'numeric', hourCycle: 'h12' }),
    numeric: lacks('year', {
      year: 'numeric',
      month: '2-digit',
      day: '2-digit',
      hour: '2-digit',
      hour12: false,
    }),
  };
}

/** Returns what was broken, or undefined when the platform is left as it is. */
export function installIntlPartsRepair(force = false): BrokenParts | undefined {
  if (repair) return repair.broken;
  const platform = platformConstructor();
  const broken = probeIntlParts(platform);
  if (!platform || !broken) return undefined;
  if (!force && !Object.values(broken).includes(true)) return undefined;

  const { prototype } = platform;
  const split = Reflect.get(prototype, 'formatToParts');
  const memory: Memory = new WeakMap();
  try {
    prototype.formatToParts = repairedSplit(platform, split, memory);
  } catch {
    return undefined;
  }
  const ctor = replaceConstructor(remembering(platform, memory));
  undo = () => {
    if (split) prototype.formatToParts = split;
    else Reflect.deleteProperty(prototype, 'formatToParts');
    if (ctor) replaceConstructor(platform);
  };
  repair = { broken, ctor };
  return broken;
}

export function uninstallIntlPartsRepair(): void {
  undo?.();
  undo = undefined;
  repair = undefined;
}

function replaceConstructor(next: Constructor): boolean {
  try {
    Intl.DateTimeFormat = next;
    return true;
  } catch {
    return false;
  }
}

/** The platform's constructor, which also remembers each formatter's arguments. */
function remembering(platform: Constructor, memory: Memory): Constructor {
  const make = (args: unknown[], newTarget?: NewableFunction) => {
    const formatter: Intl.DateTimeFormat = Reflect.construct(platform, args, newTarget ?? platform);
    const [locales, options] = args as ConstructorParameters<Constructor>;
    memory.set(formatter, { locales, options: { ...options } });
    return formatter;
  };
  return new Proxy(platform, {
    construct: (_platform, args, newTarget) => make(args, newTarget),
    apply: (_platform, _this, args) => make(args),
  });
}

installIntlPartsRepair();

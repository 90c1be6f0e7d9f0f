import type { Fix } from '../backgroundLocation/types';
import type { Fence } from '../fences/types';
import type { UpdateSettings } from '../locationUpdates/types';
import type { LocalNotice } from '../notifications/types';

// A browser watches no fences, runs no background tasks and plans no notices. So the page simulates an Android phone
// that does, and keeps its state in the local storage. Tests read and change it there.

export interface Kept {
  location: {
    /** Until the app has asked, it has no permission, whatever the browser says. */
    isAsked?: boolean;
    /** The user allows it only while the app is in use. */
    isForegroundOnly?: boolean;
    isSwitchedOff?: boolean;
  };
  lastFix: Fix | null;
  app: {
    /** Permissions of Android that the installed app was built without. */
    lackedPermissions?: string[];
    /** How often the app has opened its page in the phone's settings. */
    settingsOpened?: number;
  };
  /** By task. `isInside` is missing until the phone's place has been compared with the fence. */
  fences: Record<string, (Fence & { isInside?: boolean })[]>;
  /** The settings of the location updates that are running, by task. */
  updates: Record<string, UpdateSettings>;
  /** Planned notices, and those whose time has come, which count as shown. */
  notices: (LocalNotice & { atMs: number })[];
}

const INITIALLY: Kept = {
  location: {},
  lastFix: null,
  app: {},
  fences: {},
  updates: {},
  notices: [],
};

const keyOf = (part: keyof Kept) => `phone.${part}`;

export function readKept<Part extends keyof Kept>(part: Part): Kept[Part] {
  const text = localStorage.getItem(keyOf(part));
  return text ? (JSON.parse(text) as Kept[Part]) : INITIALLY[part];
}

export const keep = <Part extends keyof Kept>(part: Part, value: Kept[Part]): void =>
  localStorage.setItem(keyOf(part), JSON.stringify(value));

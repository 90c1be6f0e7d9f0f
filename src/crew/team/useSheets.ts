import { useState } from 'react';
import type { BusinessMember } from './teamData';

export type SheetName = 'add' | 'assign' | 'member' | 'rate' | 'colour' | 'pin' | 'password' | 'login';

export interface LoginDetails {
  name: string;
  /** Known only right after the member was added. */
  password?: string;
}

interface Subject {
  member?: BusinessMember;
  login?: LoginDetails;
}

interface Shown extends Subject {
  sheet: SheetName | null;
  /** Counts the openings: as a `key`, it resets the sheet's form. */
  opening: number;
}

/** One sheet at a time. While a sheet slides out, it still knows whom it is about. */
export function useSheets() {
  const [shown, setShown] = useState<Shown>({ sheet: null, opening: 0 });
  const { opening } = shown;
  return {
    ...shown,
    open: (sheet: SheetName, subject: Subject = {}) =>
      setShown((before) => ({ ...before, ...subject, sheet, opening: before.opening + 1 })),
    /** Closes the sheet of this render, but not one that was opened since. */
    close: () => setShown((now) => (now.opening === opening ? { ...now, sheet: null } : now)),
  };
}

export type Sheets = ReturnType<typeof useSheets>;

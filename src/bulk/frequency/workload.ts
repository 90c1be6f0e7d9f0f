/** What a booked or planned visit takes of people's time. */
export interface Visit {
  day: number;
  people: string[];
  minutes: number;
  /** Its locked start, in minutes since midnight. */
  start: number | null;
  /** The head job of its series. */
  series: string | null;
}

export function lockedStart(time: string | null): number | null {
  const match = /^(\d{1,2}):(\d\d)/.exec(time ?? '');
  return match ? Number(match[1]) * 60 + Number(match[2]) : null;
}

export interface PersonDay {
  day: number;
  person: string;
  minutes: number;
  locked: Set<Visit>;
}

const overlap = (a: Visit, b: Visit) =>
  a.start !== null && b.start !== null && a.start < b.start + b.minutes && b.start < a.start + a.minutes;

/** Each person's work minutes and locked times, day by day. */
export class Workload {
  readonly personDays = new Map<string, PersonDay>();

  add(visits: readonly Visit[]): void {
    for (const visit of visits) {
      for (const person of visit.people) {
        const entry = this.entry(visit.day, person);
        entry.minutes += visit.minutes;
        if (visit.start !== null) entry.locked.add(visit);
      }
    }
  }

  /** Pass the same objects that were added. */
  remove(visits: readonly Visit[]): void {
    for (const visit of visits) {
      for (const person of visit.people) {
        const entry = this.entry(visit.day, person);
        entry.minutes -= visit.minutes;
        entry.locked.delete(visit);
      }
    }
  }

  minutesOf(day: number, person: string): number {
    return this.entry(day, person).minutes;
  }

  /** Whether a visit overlaps a locked visit of another series with the same person. */
  clashes(visits: readonly Visit[]): boolean {
    const meetsAnother = (visit: Visit, person: string) =>
      [...this.entry(visit.day, person).locked].some(
        (other) => other.series !== visit.series && overlap(visit, other),
      );
    return visits.some(
      (visit) => visit.start !== null && visit.people.some((person) => meetsAnother(visit, person)),
    );
  }

  private entry(day: number, person: string): PersonDay {
    const key = `${day} ${person}`;
    const entry = this.personDays.get(key) ?? { day, person, minutes: 0, locked: new Set() };
    this.personDays.set(key, entry);
    return entry;
  }
}

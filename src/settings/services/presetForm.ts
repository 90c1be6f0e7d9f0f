/*
 * Turns a stored service into the texts of a form, and a form back into values to store.
 * `readPreset` checks the name first and then leaves the price and length to the function for the
 * chosen pricing. Either step can answer with a text key that names the problem, so a string means
 * refusal and an object means success.
 */
import { USUAL_MINUTES } from '../../../supabase/functions/_shared/minutesOrUsual';
import { readTyped, round2Money } from '@/core/money';
import type { TextKey } from '@/i18n/messages';
import type { NewService, UserService } from '@/jobs/fields/services';
import { minutesOf, readUnitLines, sumOf, type UnitLine, unitLineToStore } from './unitLines';

/** "unit": the service's lines make up the price. */
type Pricing = 'standard' | 'unit';

/** A service of the price list as it is edited. */
export interface PresetForm {
  name: string;
  price: string;
  duration: string;
  isHighVolume: boolean;
  frequency: string | null;
  isOneOff: boolean;
  pricing: Pricing;
  lines: UnitLine[];
  notes: string;
}

/**
 * The object and its `lines` are shared by all new forms, so a change must make copies.
 */
export const EMPTY_PRESET: PresetForm = {
  name: '',
  price: '',
  duration: '',
  isHighVolume: false,
  frequency: null,
  isOneOff: false,
  pricing: 'standard',
  lines: [],
  notes: '',
};

/**
 * A missing price or length becomes an empty text. `updateService` sends the stored service
 * through here and `readPreset` too, so a default filled in on both sides doesn't count as the
 * owner's change.
 */
export const formOfPreset = (preset: UserService): PresetForm => ({
  name: preset.service_name,
  price: String(preset.default_price ?? ''),
  duration: String(preset.duration_minutes ?? ''),
  isHighVolume: preset.is_high_volume,
  frequency: preset.default_frequency,
  isOneOff: preset.is_one_off,
  pricing: preset.is_unit_billing ? 'unit' : 'standard',
  lines: readUnitLines(preset.unit_line_items_template),
  notes: preset.service_breakdown_notes ?? '',
});

export type PresetValues = NewService & { default_price: number };

/** What to store, or what is wrong with the form. */
export function readPreset(form: PresetForm): PresetValues | TextKey {
  const service_name = form.name.trim();
  if (!service_name) return 'settings.serviceNameRequired';
  const work = form.pricing === 'unit' ? unitWork(form) : standardWork(form);
  if (typeof work === 'string') return work;
  return {
    service_name,
    ...work,
    is_high_volume: form.isHighVolume,
    default_frequency: form.isOneOff ? null : form.frequency,
    is_one_off: form.isOneOff,
    is_unit_billing: form.pricing === 'unit',
  };
}

function unitWork({ lines, duration, notes }: PresetForm) {
  if (!lines.length) return 'settings.addLineItem';
  // An empty field gives `NaN`, which isn't above 0. Then the minutes of the lines count, and
  // without those the usual length; a typed 0 ends the same way.
  const typed = Number.parseInt(duration, 10);
  return {
    default_price: sumOf(lines),
    duration_minutes: typed > 0 ? typed : minutesOf(lines) || USUAL_MINUTES,
    unit_line_items_template: lines.map(unitLineToStore),
    service_breakdown_notes: notes.trim() || null,
  };
}

function standardWork({ price, duration }: PresetForm) {
  // Only an empty field means the usual length. A typed 0, or text without a number, fails the
  // check below, which is written with `!` so that `NaN` fails too.
  const duration_minutes = Number.parseInt(duration.trim() || String(USUAL_MINUTES), 10);
  // Asks for a digit, not for an amount above 0, so "0" passes.
  if (!/\d/.test(price)) return 'settings.validPrice';
  if (!(duration_minutes > 0)) return 'settings.validDuration';
  return {
    default_price: round2Money(readTyped(price)),
    duration_minutes,
    unit_line_items_template: null,
    service_breakdown_notes: null,
  };
}

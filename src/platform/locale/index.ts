import { getCalendars, getLocales, type Locale } from 'expo-localization';

export type DeviceLocale = Pick<Locale, 'languageCode' | 'regionCode' | 'currencyCode' | 'measurementSystem'>;

/**
 * The preferred locale comes first. Browsers know neither currency nor measurement system. Regions in digits, such as
 * "419" for Latin America, are no countries and become null.
 */
export const getDeviceLocales = (): DeviceLocale[] =>
  getLocales().map((locale) =>
    /\d/.test(locale.regionCode ?? '') ? { ...locale, regionCode: null } : locale,
  );

/** Such as "Australia/Sydney". */
export const getCalendarTimezone = (): string | null => getCalendars()[0].timeZone;

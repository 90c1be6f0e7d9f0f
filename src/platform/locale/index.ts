import { getCalendars, getLocales, type Locale } from 'expo-localization';

export type DeviceLocale = Pick<Locale, 'languageCode' | 'regionCode' | 'currencyCode' | 'measurementSystem'>;

/** The preferred one comes first. Browsers know neither currency nor measurement system. */
export const getDeviceLocales = (): DeviceLocale[] => getLocales();

/** Such as "Australia/Sydney". */
export const getCalendarTimezone = (): string | null => getCalendars()[0].timeZone;

// The app shows these as they stand, so they come in the member's language.

/** 1 January 2023 was a Sunday. */
const weekdayIn = (language: string) => (weekday: number) =>
  new Date(Date.UTC(2023, 0, 1 + weekday)).toLocaleDateString(language, { weekday: 'long', timeZone: 'UTC' });

const en = {
  noReader: 'Photos and PDFs can’t be read at the moment. Paste the list, or add it as a CSV file.',
  unknownFile: (label: string) => `${label} isn’t a picture or PDF that can be read. Try a screenshot of it.`,
  unreadable: (label: string) => `${label} couldn’t be read. Try again, or remove it from this import.`,
  tooManyRows: (most: number) =>
    `One import takes up to ${most} rows. Split the list and import it in parts.`,
  tooOften: 'You’ve reached the limit for reading client lists. Try again tomorrow.',
  expired: 'This import is no longer available. Read the list again.',
  notImported: 'Nothing has been imported yet.',
  alsoAt: 'Also at',
  weekday: weekdayIn('en'),
  every: (days: number) => `every ${days} days`,
  furtherAddresses: (addresses: string) =>
    `Further addresses: ${addresses}. Any visit days of theirs go into the notes.`,
  alsoKnownAs: 'Also listed as',
  notOnMap: 'The address couldn’t be found on the map.',
  noMatch: 'None of your clients matches.',
  several: 'More than one of your clients matches.',
  judgedSame: 'The duplicate check took them for the same client.',
  sameName: 'The name is the same.',
  similarName: 'The name is similar.',
  otherName: 'The name is different.',
  phone: 'The phone number is the same.',
  address: 'The address is the same.',
  email: 'The email is the same.',
};

const es: Texts = {
  noReader: 'Por ahora no se pueden leer fotos ni PDF. Pega la lista o agrégala como archivo CSV.',
  unknownFile: (label) =>
    `${label} no es una imagen ni un PDF que se pueda leer. Prueba con una captura de pantalla.`,
  unreadable: (label) => `No se pudo leer ${label}. Inténtalo de nuevo o quítalo de esta importación.`,
  tooManyRows: (most) =>
    `Una importación admite hasta ${most} filas. Divide la lista e impórtala por partes.`,
  tooOften: 'Llegaste al límite de lecturas de listas de clientes. Inténtalo de nuevo mañana.',
  expired: 'Esta importación ya no está disponible. Vuelve a leer la lista.',
  notImported: 'Todavía no se ha importado nada.',
  alsoAt: 'También en',
  weekday: weekdayIn('es'),
  every: (days) => `cada ${days} días`,
  furtherAddresses: (addresses) =>
    `Otras direcciones: ${addresses}. Sus días de visita, si los hay, van a las notas.`,
  alsoKnownAs: 'También figura como',
  notOnMap: 'No se encontró la dirección en el mapa.',
  noMatch: 'No coincide con ninguno de tus clientes.',
  several: 'Coincide con más de uno de tus clientes.',
  judgedSame: 'La revisión de duplicados los tomó por el mismo cliente.',
  sameName: 'El nombre es el mismo.',
  similarName: 'El nombre es parecido.',
  otherName: 'El nombre es distinto.',
  phone: 'El teléfono es el mismo.',
  address: 'La dirección es la misma.',
  email: 'El correo es el mismo.',
};

export type Texts = typeof en;

export const textsIn = (language?: string | null): Texts => (language === 'es' ? es : en);

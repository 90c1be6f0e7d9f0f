/*
 * Finds the settings that a typed search could mean, by comparing it with a fixed list of words
 * for each setting. `words` builds the lists once, when the module loads, and `matchingSettings`
 * goes through them on each call. The result holds keys of the table, so a caller can look up a
 * setting's key in it. Since the table is a `Record` over `RowKey`, a new row key doesn't compile
 * until it has its words.
 */
import type { RowKey } from './views';

/**
 * Splits at a comma followed by whitespace, which includes the line breaks in the lists, so
 * "default crew" stays one entry. Without `trim`, the leading break would stick to the first word
 * and keep it from matching. A comma after the last word would remain part of that word.
 */
const words = (list: string): readonly string[] => list.trim().split(/,\s+/);

/** The words that find each setting, in English and Spanish, with and without accents. */
const SETTINGS_SEARCH_KEYWORDS: Record<RowKey | 'profile' | 'legal', readonly string[]> = {
  profile: words(`
    name, business, business name, phone, email, address, home, depot, logo, photo, picture, image,
    branding, location, country, profile, company, timezone, nombre, negocio, dirección, direccion,
    teléfono, telefono, correo, país, pais
  `),
  team: words(`
    crew, team, operator, field, office, assign, manage, staff, employee, worker, helper, default crew,
    equipo, personal, oficina, ayudante
  `),
  hours: words(`
    hours, schedule, start time, start of day, daily limit, capacity, custom, customise, monday,
    tuesday, wednesday, thursday, friday, saturday, sunday, day off, days off, working days, revenue,
    goal, daily goal, target, horario, horas, inicio, tope, meta, ingresos
  `),
  routes: words(`
    route, routes, optimise, optimize, close to home, finish, direction, clustering, cluster,
    navigation, nav, maps, google maps, waze, apple maps, driving, ruta, rutas, navegación, navegacion,
    agrupación, agrupacion
  `),
  services: words(`
    service, services, preset, presets, duration, price, high volume, hv, frequency, recurring, one-off,
    one off, mowing, cleaning, line item, unit, servicio, servicios, precio
  `),
  timers: words(`
    timer, timers, automatic, auto timer, auto job timer, arrival, departure, clock, clock in, clock-in,
    mileage, drives, drive, km, miles, odometer, cronómetro, cronometro, cronómetros, cronometros,
    automático, automatico, tiempo, kilometraje, trayecto, fichaje
  `),
  paid: words(`
    stripe, payment, payments, pay, autopay, auto pay, direct debit, fees, charge, card, cards, connect,
    onboard, dashboard, limit, processing, pass fees, refund, payto, online payments, referral, credit,
    pago, pagos, tarjeta, comisión, comision
  `),
  banktax: words(`
    gst, tax, sales tax, vat, tax rate, ein, tax id, registered, abn, bank, bank details, bsb, routing,
    sort code, account number, payid, show on invoices, impuesto, impuestos, banco, cuenta bancaria
  `),
  bankfeeds: words(`
    bank feed, bank feeds, link bank, feed, feeds, reconcile, statement, movimientos bancarios,
    movimientos, conciliar, banco, conexión bancaria, conexion bancaria
  `),
  invoicing: words(`
    invoice, invoices, send invoices, send by, delivery, gmail, outlook, hotmail, microsoft, mailbox,
    quote, quotes, expiry, expire, valid for, quote terms, terms, signature, reminder, reminders,
    cadence, overdue, unpaid, chase, nudge, payment reminder, follow up, follow-up, factura, facturas,
    cotización, cotizacion, cotizaciones, vencimiento, recordatorio, recordatorios, buzón, buzon
  `),
  alerts: words(`
    notification, notifications, notify, push, alert, alerts, briefing, morning, up next, next job,
    next stop, crew alerts, updates, aviso, avisos, notificación, notificacion, notificaciones,
    siguiente, siguiente trabajo, próximo, proximo, parada, resumen
  `),
  messaging: words(`
    sms, text, texts, texting, message, messages, messaging, clipboard, copy, saved message,
    saved messages, template, templates, google voice, imessage, whatsapp, mensaje, mensajes, plantilla,
    plantillas, portapapeles
  `),
  language: words(`
    language, spanish, español, espanol, english, inglés, ingles, idioma
  `),
  appearance: words(`
    appearance, theme, dark, light, dark mode, night, display, mode, apariencia, tema, oscuro
  `),
  update: words(`
    update, restart, reload, ota, version, actualizar, actualización, reiniciar
  `),
  password: words(`
    password, passcode, login, sign in, contraseña, contrasena, clave
  `),
  accountant: words(`
    accountant, bookkeeper, tax agent, invite, revoke, read-only, contador, contable
  `),
  export: words(`
    export, csv, data, download, backup, exportar, datos, descargar
  `),
  ai: words(`
    ai, artificial intelligence, assistant, privacy, consent, permission, ia, inteligencia artificial,
    asistente, privacidad, consentimiento, permiso
  `),
  debug: words(`
    bug, report, support, feedback, help, contact, debug, feature, request, issue, version, update,
    logs, soporte, ayuda, error, reporte
  `),
  delete: words(`
    delete, delete account, remove, close account, eliminar, borrar, cuenta
  `),
  legal: words(`
    legal, terms, privacy, policy, licence, licences, license, licenses, open source, términos, terminos,
    privacidad, política, politica, licencia, licencias, código abierto, codigo abierto
  `),
};

/** The settings that match; null without a search. */
export function matchingSettings(query: string): ReadonlySet<string> | null {
  // The query alone is lowercased, so the entries must be written in lower case. Accents count:
  // "telefono" finds the profile because that spelling is listed too.
  const typed = query.trim().toLowerCase();
  // Blank text gives null, while a search without a match gives an empty set. Going on with blank
  // text would match all settings, because any word starts with the empty string.
  if (!typed) return null;
  // The comparison goes both ways. "inv" is the start of "invoice" and "invite", so it finds
  // invoicing and accountant; "invoices overdue" begins with "invoice", so typing on keeps the
  // match. A word inside a phrase doesn't count, which is why "feed" is listed beside "bank feed".
  // Short entries reach far: "airport" finds `ai`. An empty entry would match any search.
  const matches = Object.entries(SETTINGS_SEARCH_KEYWORDS).filter(([, known]) =>
    known.some((word) => word.startsWith(typed) || typed.startsWith(word)),
  );
  return new Set(matches.map(([key]) => key));
}

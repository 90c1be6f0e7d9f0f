import type { Language } from './language.ts';
import { fill } from './sentences.ts';
import { clientDateLocaleTag } from './templates/dates.ts';

/** Copied from the app, with the same keys, as functions are deployed without the app. A test compares both. */
export const TEXTS: Record<Language, Partial<Record<string, string>>> = {
  en: {
    'admin.jobsAssignedToYouTitle': 'Jobs assigned to you',
    'admin.jobsForDate': '{count} jobs for {date}',
    'admin.jobsMovedTo': '{count} jobs moved to {name}',
    'admin.jobsReassignedTitle': 'Jobs reassigned',
    'bankFeed.notificationTitle': '{client} paid {amount}',
    'calendar.jobsMovedNotify.one': '{count} of your job was moved to another day.',
    'calendar.jobsMovedNotify.other': '{count} of your jobs were moved to another day.',
    'calendar.scheduleUpdateTitle': 'Schedule update',
    'contracts.cancelBillingWarning':
      'AutoPay and linked seasonal billing were stopped when the client cancelled. Review existing invoices and issue any refund manually within 10 business days.',
    'contracts.cancelBillingWarningCalendar':
      'AutoPay and linked seasonal billing were stopped when the client cancelled. Review existing invoices and issue any refund manually within 10 calendar days.',
    'crew.clockedInNotifBody': 'Shift started at {time}',
    'crew.clockedInNotifTitle': '{name} clocked in',
    'crew.clockedOutNotifBody': '{duration} shift — {done}/{total} jobs',
    'crew.clockedOutNotifTitle': '{name} clocked out',
    'crew.skippedBulkNotifBody': 'Reason: {reason}',
    'crew.skippedBulkNotifTitle': '{name} skipped {count} remaining jobs',
    'crew.skippedJobNotifTitle': '{name} skipped a job',
    'push.autopayEnded':
      'They cancelled it at their bank. Send them a new AutoPay link to charge them again.',
    'push.autopayEndedTitle': "{client}'s AutoPay has ended",
    'push.autopayStopped': 'They stopped it on their client page. They can set it up again there.',
    'push.briefing.one': '{count} job today, worth {amount}.',
    'push.briefing.other': '{count} jobs today, worth {amount}.',
    'push.contractCancelled': '{client} cancelled their contract',
    'push.frequencyChanged': 'Some of your repeating jobs have a new frequency. Check your next days.',
    'push.jobLine': '{client} — {service} on {date}',
    'push.jobRemovedTitle': 'Job removed from your run',
    'push.matchedToInvoice': 'Matched to invoice #{number}',
    'push.newJobTitle': 'New job added',
    'push.pictureReply': "Sent a picture, which can't be shown here.",
    'push.quoteAccepted': '{client} accepted your quote',
    'push.supportReply': 'Our support team has answered',
    'push.unpaid.one': 'Invoice #{number} to {client} is still not paid.',
    'push.unpaid.other': '{count} invoices are still not paid.',
    'push.unpaidTitle': 'Time to follow up',
    'push.unsentBill.one':
      "Invoice #{number} for {client}'s season could not be sent automatically. Open it to send or share it.",
    'push.unsentBill.other':
      'These invoices for seasons could not be sent automatically. Open each to send or share it.\n{bills}',
    'push.unsentBillTitle.one': 'Send {client} their bill',
    'push.unsentBillTitle.other': 'Send {count} clients their bills',
    'push.visitGone':
      "{client}'s visit on {date} doesn't fit the new frequency. It had its own details: {own}",
    'push.visitGoneTitle': 'A visit was removed',
    'quickAdd.quoteNumber': 'Quote #{number}',
    'seasonals.bookBannerBody':
      'Monthly bills start once the first visit is booked. They agreed to start on {date}.',
    'seasonals.bookBannerTitle': '{name} accepted. Book the first visit.',
    'settings.morningBriefing': 'Morning Briefing',
    'team.jobsAssignedBody.one': '{count} job assigned to you.',
    'team.jobsAssignedBody.other': '{count} jobs assigned to you.',
    'team.jobsAssignedTitle': 'Jobs assigned to you',
    'team.scheduleUpdateBody': 'Your future jobs have been unassigned. Contact your admin for details.',
    'team.scheduleUpdateTitle': 'Schedule update',
  },
  es: {
    'admin.jobsAssignedToYouTitle': 'Trabajos asignados a ti',
    'admin.jobsForDate': 'Trabajos para el {date}: {count}',
    'admin.jobsMovedTo': 'Trabajos pasados a {name}: {count}',
    'admin.jobsReassignedTitle': 'Trabajos reasignados',
    'bankFeed.notificationTitle': '{client} pagó {amount}',
    'calendar.jobsMovedNotify.one': '{count} de tus trabajos pasó a otro día.',
    'calendar.jobsMovedNotify.other': '{count} de tus trabajos pasaron a otro día.',
    'calendar.scheduleUpdateTitle': 'Cambio de horario',
    'contracts.cancelBillingWarning':
      'AutoPay y los cobros de temporada vinculados se detuvieron cuando el cliente canceló. Revisa las facturas existentes y haz a mano cualquier reembolso en un máximo de 10 días hábiles.',
    'contracts.cancelBillingWarningCalendar':
      'AutoPay y los cobros de temporada vinculados se detuvieron cuando el cliente canceló. Revisa las facturas existentes y haz a mano cualquier reembolso en un máximo de 10 días calendario.',
    'crew.clockedInNotifBody': 'Inicio del turno: {time}',
    'crew.clockedInNotifTitle': '{name} marcó entrada',
    'crew.clockedOutNotifBody': 'Turno de {duration} — {done}/{total} trabajos',
    'crew.clockedOutNotifTitle': '{name} marcó salida',
    'crew.skippedBulkNotifBody': 'Motivo: {reason}',
    'crew.skippedBulkNotifTitle': '{name} saltó los trabajos que quedaban: {count}',
    'crew.skippedJobNotifTitle': '{name} saltó un trabajo',
    'push.autopayEnded':
      'El cliente canceló la autorización en su banco. Envíale un nuevo enlace de AutoPay para volver a cobrarle.',
    'push.autopayEndedTitle': 'Terminó el AutoPay de {client}',
    'push.autopayStopped': 'El cliente lo detuvo en su página. Puede volver a activarlo allí.',
    'push.briefing.one': '{count} trabajo hoy, por {amount}.',
    'push.briefing.other': '{count} trabajos hoy, por {amount}.',
    'push.contractCancelled': '{client} canceló su contrato',
    'push.frequencyChanged':
      'Algunos de tus trabajos recurrentes cambiaron de frecuencia. Revisa tus próximos días.',
    'push.jobLine': '{client} — {service}, {date}',
    'push.jobRemovedTitle': 'Se quitó un trabajo de tu ruta',
    'push.matchedToInvoice': 'Emparejado con la factura #{number}',
    'push.newJobTitle': 'Nuevo trabajo',
    'push.pictureReply': 'Envió una foto, que no se puede mostrar aquí.',
    'push.quoteAccepted': '{client} aceptó tu cotización',
    'push.supportReply': 'Nuestro equipo de soporte respondió',
    'push.unpaid.one': 'La factura #{number} de {client} sigue sin pagarse.',
    'push.unpaid.other': '{count} facturas siguen sin pagarse.',
    'push.unpaidTitle': 'Hora de hacer seguimiento',
    'push.unsentBill.one':
      'La factura #{number} de la temporada de {client} no se pudo enviar automáticamente. Ábrela para enviarla o compartirla.',
    'push.unsentBill.other':
      'Estas facturas de temporadas no se pudieron enviar automáticamente. Abre cada una para enviarla o compartirla.\n{bills}',
    'push.unsentBillTitle.one': 'Envíale a {client} su factura',
    'push.unsentBillTitle.other': 'Envíales su factura a {count} clientes',
    'push.visitGone':
      'La visita de {client} del {date} no encaja en la nueva frecuencia. Tenía detalles propios: {own}',
    'push.visitGoneTitle': 'Se quitó una visita',
    'quickAdd.quoteNumber': 'Cotización #{number}',
    'seasonals.bookBannerBody':
      'Los cobros mensuales empiezan cuando la primera visita está agendada. Aceptó empezar el {date}.',
    'seasonals.bookBannerTitle': '{name} aceptó. Agenda la primera visita.',
    'settings.morningBriefing': 'Resumen de la mañana',
    'team.jobsAssignedBody.one': 'Te asignaron {count} trabajo.',
    'team.jobsAssignedBody.other': 'Te asignaron {count} trabajos.',
    'team.jobsAssignedTitle': 'Tienes trabajos asignados',
    'team.scheduleUpdateBody': 'Tus próximos trabajos quedaron sin asignar. Pregúntale a tu administrador.',
    'team.scheduleUpdateTitle': 'Cambio de horario',
  },
};

/** "10 April", or "April 10" for a North American business */
export const dayAndMonthIn = (language: Language, day: string, country: string | null): string =>
  new Date(day).toLocaleDateString(language === 'en' ? clientDateLocaleTag(country) : language, {
    day: 'numeric',
    month: 'long',
    timeZone: 'UTC',
  });

/** The text of a key with its placeholders filled; `count` chooses a plural's form. Undefined for an unknown key. */
export function textIn(
  language: Language,
  key: string | null | undefined,
  params: Record<string, string | number | null> = {},
): string | undefined {
  const form = Number(params.count) === 1 ? 'one' : 'other';
  const texts = TEXTS[language];
  const known = [key, `${key}.${form}`].find((name) => name && Object.hasOwn(texts, name));
  const text = known ? texts[known] : undefined;
  return text && fill(text, params);
}

import type { setAside as english } from '../en/setAside';
import type { Translation } from '../translation';

export const setAside: Translation<typeof english> = {
  atYourPct: 'Apartar con tu {pct}%',
  choosePct: 'Tu % para apartar',
  choosePctHelp:
    'Escribe qué % de la ganancia quieres apartar (0 a 60). Tu contador puede decirte cuál te conviene.',
  crewEstimateOff: 'El pago al equipo estimado por hojas de horas está desactivado, así que no se incluye.',
  crewEstimateOn: 'Incluye {amount} de pago al equipo estimado por hojas de horas.',
  crewNoRate: {
    one: '{count} miembro del equipo trabajó sin tarifa, así que esas horas no cuentan en esta ganancia.',
    other:
      '{count} miembros del equipo trabajaron sin tarifa, así que esas horas no cuentan en esta ganancia.',
  },
  crewUnavailable:
    'No se pudo cargar el pago al equipo, así que no se muestran la ganancia ni lo que conviene apartar.',
  decrease: 'Bajar el porcentaje',
  disclaimer: 'Es un estimado, no asesoría fiscal. Consúltalo con tu contador.',
  dueAu: 'Fecha de la cuota PAYG (ATO)',
  dueAuNote: 'Tu propio estado de actividad (activity statement) dice cuánto debes y cuándo.',
  duePattern: 'Fecha prevista. Revísala cuando salga el formulario oficial del próximo año.',
  dueShiftedLater: 'El {nominal} no es día hábil, así que la fecha oficial pasa al {date}.',
  dueUkJan: 'Fecha límite de Self Assessment (HMRC): saldo del año y 1.er pago a cuenta',
  dueUkJanNote:
    'Lo que falta del impuesto del año fiscal pasado, más la primera mitad de tus pagos a cuenta si los haces.',
  dueUkJul: '2.º pago a cuenta de Self Assessment (HMRC)',
  dueUkJulNote: 'La segunda mitad de tus pagos a cuenta, si los haces.',
  dueUkShifted:
    'El {nominal} cae en fin de semana, así que una transferencia debe llegar a HMRC a más tardar el {date}. Con Faster Payments o tarjeta aún puedes pagar el {nominal}.',
  dueUs: 'Fecha de pago del impuesto estimado de EE. UU. (IRS, formulario 1040-ES)',
  dueUsNote:
    'Para el impuesto federal sobre la renta y el de trabajo por cuenta propia. Tu estado puede tener otras fechas.',
  figuresFailed: 'No se pudieron cargar las cifras. Revisa tu conexión y vuelve a intentarlo.',
  guidanceTitle: 'Qué dicen las fuentes oficiales',
  guideAuMedicare:
    'El Medicare levy es el 2% de tu ingreso gravable, además del impuesto sobre la renta. Con ingresos bajos puedes pagar menos.',
  guideAuPayg:
    'Las cuotas PAYG son pagos durante el año a cuenta de tu impuesto. La ATO te avisa si tienes que pagarlas.',
  guideUkNi:
    'La mayoría de quienes trabajan por cuenta propia paga National Insurance con el Self Assessment cuando su ganancia pasa un límite anual.',
  guideUkPoa:
    'Los pagos a cuenta son dos pagos para tu próximo impuesto, cada uno la mitad del año pasado. No los haces si ese impuesto fue de menos de £1,000 o si más del 80% ya se te retuvo.',
  guideUsEstimated:
    'En general, pagas impuesto estimado si esperas deber $1,000 o más al presentar tu declaración.',
  guideUsSe:
    'El impuesto de trabajo por cuenta propia es del 15.3% (Seguro Social y Medicare), además del impuesto sobre la renta.',
  increase: 'Subir el porcentaje',
  lastDue: 'Última fecha oficial: {label}, {date}.',
  ledgerWithheld: 'No se sugiere cuánto apartar hasta que esté el detalle de reembolsos.',
  loadFailed: 'No se pudo cargar lo que apartas para impuestos. Toca para reintentar.',
  nextDue: 'Próxima fecha oficial de pago',
  ownerChooses: 'El dueño del negocio aún no ha elegido un % para apartar.',
  ownerSet: 'Lo puso el dueño del negocio: {pct}%',
  pctRange: 'Elige un número entero de {min} a {max}.',
  profitSoFar: 'Ganancia hasta ahora (ingresos − reembolsos − comisiones − gastos − pago al equipo)',
  reminderBody: '{label}: {date}. Revisa tu propio aviso o estado de cuenta.',
  reminderBodyUkShifted: '{label}: {date}. ¿Pagas por transferencia? Debe llegar a HMRC el {bankDate}.',
  remindersDenied:
    'Las notificaciones de Tavrel están desactivadas. Actívalas en los ajustes del teléfono para recibir recordatorios.',
  remindersHelp: 'Un recordatorio en este teléfono 7 días y 1 día antes de cada fecha oficial.',
  remindersTitle: 'Recordármelo',
  remindersUnavailable: 'Los recordatorios no están disponibles en esta versión de la app.',
  reminderTitle1: 'Mañana es fecha oficial de impuestos',
  reminderTitle7: 'Fecha oficial de impuestos en 7 días',
  sheetTitle: 'Apartar para impuestos',
  source: '{org}: {topic}',
  stripChoose: 'Apartar para impuestos: elige tu %',
  stripDisclaimer: 'Un estimado, no asesoría fiscal.',
  stripPct: 'Apartar para impuestos: tu {pct}%',
  stripPctDate: 'Apartar para impuestos: tu {pct}% · próxima fecha oficial {date}',
  stripTitle: 'Apartar para impuestos',
  taxCollected: '{tax} cobrado: {amount}',
  taxCredits: '{tax} en compras: {amount}',
  taxNotInPct: '{tax} se muestra aparte y no entra en el % de arriba.',
  thisPeriod: 'Este período de pago',
  topicAuMedicare: 'Medicare levy',
  topicAuPayg: 'Cuándo se pagan las cuotas PAYG',
  topicUkDeadlines: 'Fechas límite de Self Assessment',
  topicUkNi: 'Tasas de National Insurance por cuenta propia',
  topicUkPoa: 'Pagos a cuenta',
  topicUs1040es: 'Formulario 1040-ES',
  topicUsEstimated: 'Impuestos estimados',
  topicUsSeTax: 'Impuesto de trabajo por cuenta propia',
  window: '{start} – {end}',
  yearToDate: 'Año fiscal hasta hoy',
  zeroProfitMath: 'La ganancia hasta ahora es cero o menos, así que el {pct}% es 0.',
};

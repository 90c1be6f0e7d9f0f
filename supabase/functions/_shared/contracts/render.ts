import { acceptance } from './acceptance.ts';
import { type ContractSection, renderCancellationNotice } from './cancellationNotice.ts';
import { partiesSection, sectionWriterIn, sellerSignature, yourRights } from './commonSections.ts';
import { type Frequency, isFrequency } from '../frequencies.ts';
import { SEASON_DUE_DAYS, VISIT_DUE_DAYS } from '../invoices/dueDays.ts';
import { addDays, addMonths } from './days.ts';
import { formatContractDate, formatContractMoney } from './format.ts';
import {
  askedCentsOf,
  type ContractLanguage,
  paymentCount,
  type StoredTerms,
  totalCentsOf,
} from './terms.ts';
import { linesOf, tidy, type Wording, wordsIn } from './text.ts';
import { estimateVisits } from './visits.ts';

/** Tells which wording a client has signed. */
const CONTRACT_TEMPLATE_VERSION = 'us_service_v1.5';

export interface RenderedContract {
  title: string;
  sections: ContractSection[];
  /** Stands beside the signature. */
  acceptanceText: string;
}

export interface ContractSnapshot extends RenderedContract {
  version: string;
  language: ContractLanguage;
  source: 'template' | 'upload';
}

/** What a client signs. `canonicalJson` makes a text of it that can be fingerprinted. */
export function buildSnapshot(
  source: ContractSnapshot['source'],
  title: string | null | undefined,
  terms: StoredTerms,
): ContractSnapshot {
  return {
    version: CONTRACT_TEMPLATE_VERSION,
    language: terms.language === 'es' ? 'es' : 'en',
    source,
    ...(source === 'upload' ? renderUploadedContract(title, terms) : renderContract(terms)),
  };
}

const CONTRACT_FREQUENCY_PHRASES: Record<Frequency, Wording> = {
  Daily: ['every day', 'todos los días'],
  Weekly: ['once a week', 'una vez por semana'],
  Fortnightly: ['every two weeks', 'cada dos semanas'],
  '3 Weekly': ['every three weeks', 'cada tres semanas'],
  'Monthly (4w)': ['every four weeks', 'cada cuatro semanas'],
  '6 Weekly': ['every six weeks', 'cada seis semanas'],
  'Bi-Monthly (8w)': ['every eight weeks', 'cada ocho semanas'],
  Quarterly: ['every three months', 'cada tres meses'],
  '6 Months': ['every six months', 'cada seis meses'],
};

/** The agreement in the app's own words. */
export function renderContract(terms: StoredTerms): RenderedContract {
  const { language, business, client } = terms;
  const say = wordsIn(language);
  const section = sectionWriterIn(language);
  const service = tidy(terms.serviceDescription);
  const start = formatContractDate(terms.startDate ?? '', language);
  const end = formatContractDate(terms.endDate ?? '', language);
  const often = isFrequency(terms.frequency)
    ? say(...CONTRACT_FREQUENCY_PHRASES[terms.frequency])
    : tidy(terms.frequency);
  const included = linesOf(terms.included).join('; ');
  const excluded = linesOf(terms.excluded).join('; ');
  const extraTerms = linesOf(terms.extraTerms);
  const notice = Math.max(Math.round(terms.noticeDays ?? 0), 0);
  const isMonthly = terms.priceBasis === 'per_month';
  const visits = terms.includedVisits ?? estimateVisits(terms.frequency, terms.startDate, terms.endDate) ?? 0;
  const visitValue = moneyIn(terms)(isMonthly && visits ? totalCentsOf(terms) / visits : askedCentsOf(terms));

  return {
    title: say(`Service agreement: ${service}`, `Contrato de servicio: ${service}`),
    sections: [
      partiesSection(terms),
      section(
        ['The work', 'El trabajo'],
        [`We will provide: ${service}.`, `Haremos: ${service}.`],
        [
          `Includes ${visits === 1 ? '1 visit' : `${visits} visits`}, normally ${often}, from ${start} through ${end}.`,
          `Incluye ${visits === 1 ? '1 visita' : `${visits} visitas`}, normalmente ${often}, desde el ${start} hasta el ${end}.`,
        ],
        included && [`Included: ${included}.`, `Incluye: ${included}.`],
        excluded && [`Not included: ${excluded}.`, `No incluye: ${excluded}.`],
        [
          'The agreed price stays fixed for the term of this agreement. Extra work or a price change needs the written agreement of both of us before the affected work begins.',
          'El precio acordado no cambia durante la vigencia de este contrato. Todo trabajo adicional o cambio de precio requiere el acuerdo por escrito de ambas partes antes de que empiece el trabajo afectado.',
        ],
      ),
      section(
        ['Price and payment', 'Precio y pago'],
        ...(isMonthly ? pricePerMonth(terms) : pricePerVisit(terms)),
      ),
      section(
        ['Weather and scheduling', 'Clima y horarios'],
        [
          'We may move a visit because of rain, storms, extreme heat or other conditions outside our control. We will reschedule it as soon as reasonably possible.',
          'Podemos cambiar la fecha de una visita por lluvia, tormentas, calor extremo u otras condiciones fuera de nuestro control. La reprogramaremos tan pronto como sea razonablemente posible.',
        ],
        isMonthly
          ? [
              `We will tell you about weather delays and arrange a replacement visit. Each visit that is not completed by the service end date earns you a credit of ${visitValue}. Credit left over is refunded within 10 calendar days after service ends.`,
              `Le avisaremos de los retrasos por el clima y acordaremos una visita de reemplazo. Por cada visita que no se complete antes de la fecha de fin del servicio, usted recibe un crédito de ${visitValue}. El crédito que quede se le reembolsa dentro de los 10 días naturales siguientes al fin del servicio.`,
            ]
          : [
              'We will tell you about delays and arrange a replacement visit. Visits that are not completed are not charged.',
              'Le avisaremos de los retrasos y acordaremos una visita de reemplazo. Las visitas que no se completen no se cobran.',
            ],
      ),
      section(
        ['Access and safety', 'Acceso y seguridad'],
        [
          'On service days, please unlock gates, keep pets inside, and clear toys, hoses and other items from the lawn.',
          'Los días de servicio, por favor deje los portones sin llave, mantenga a sus mascotas adentro y retire del césped los juguetes, las mangueras y otros objetos.',
        ],
        [
          'Please give us safe access and keep your pets secured on the agreed day. If access is unavailable or conditions are unsafe, we will call you to reschedule. A missed visit is not a completed visit. There is no call-out fee unless we separately agree to one in writing.',
          'Por favor permítanos un acceso seguro y tenga resguardadas a sus mascotas el día acordado. Si no hay acceso o las condiciones no son seguras, le llamaremos para reprogramar. Una visita perdida no es una visita completada. No hay cargo por desplazamiento, salvo que lo acordemos aparte y por escrito.',
        ],
        [
          'Please tell us about any hidden hazards that you know of. We use reasonable care and stay responsible for damage caused by our negligence or misconduct, but not for damage that reasonable care would not have prevented.',
          'Por favor avísenos de los peligros ocultos que conozca. Trabajamos con cuidado razonable y respondemos por los daños que cause nuestra negligencia o mala conducta, pero no por los daños que un cuidado razonable no habría evitado.',
        ],
        [
          'We may photograph the work area to document service or damage. We do not publish identifiable photos of you or your property for marketing without your separate permission.',
          'Podemos fotografiar el área de trabajo para documentar el servicio o los daños. No publicamos con fines de publicidad fotos en las que se le pueda identificar a usted o a su propiedad sin su permiso aparte.',
        ],
      ),
      section(
        ['How long this agreement lasts', 'Duración'],
        [
          `This agreement starts on ${start} and ends on ${end}. It does not renew automatically. If you would like to continue, we will send you a new agreement.`,
          `Este contrato empieza el ${start} y termina el ${end}. No se renueva automáticamente. Si desea continuar, le enviaremos un contrato nuevo.`,
        ],
      ),
      section(
        ['Ending early', 'Terminar antes'],
        [
          `Either of us can end this agreement at any time by telling the other in writing (email or text is fine)${notice ? `, with ${notice} ${notice === 1 ? "day's" : "days'"} notice` : ''}.`,
          `Cualquiera de los dos puede terminar este contrato en cualquier momento avisando al otro por escrito (un correo o un mensaje de texto es suficiente)${notice ? ` con ${notice} ${notice === 1 ? 'día' : 'días'} de anticipación` : ''}.`,
        ],
        [
          `You owe only for visits completed through the effective termination date, valued at ${visitValue} per visit. No cancellation fee or remaining installments are due. Any excess payment is refunded within 10 calendar days.`,
          `Usted debe solamente las visitas completadas hasta la fecha efectiva de terminación, valoradas en ${visitValue} por visita. No se deben cargos por cancelación ni las cuotas restantes. Todo pago en exceso se reembolsa dentro de 10 días naturales.`,
        ],
        [
          'Your cancellation rights in the attached notice take priority over this section. If you cancel under them, you owe no termination fee and nothing for completed work.',
          'Sus derechos de cancelación, que explica el aviso adjunto, tienen prioridad sobre esta sección. Si cancela conforme a ellos, no debe ningún cargo por terminación ni nada por el trabajo completado.',
        ],
      ),
      section(
        ['Changes', 'Cambios'],
        [
          'Any change to this agreement must be agreed by both of us in writing (email or text is fine).',
          'Cualquier cambio a este contrato lo deben acordar ambas partes por escrito (un correo o un mensaje de texto es suficiente).',
        ],
      ),
      ...(extraTerms.length
        ? [{ heading: say('Other terms', 'Otros términos'), paragraphs: extraTerms }]
        : []),
      section(['Your rights', 'Sus derechos'], yourRights('an attached document', 'un documento adjunto')),
      ...sellerSignature(terms),
      renderCancellationNotice(language, business, {}, client?.state),
    ],
    acceptanceText: acceptance(language, business, false, client?.state),
  };
}

/** The cover of an agreement that is the business's own PDF. */
export function renderUploadedContract(
  title: string | null | undefined,
  terms: StoredTerms,
): RenderedContract {
  const { language, business, client } = terms;
  const seller = tidy(business?.name);
  return {
    title: tidy(title) || wordsIn(language)('Service agreement', 'Contrato de servicio'),
    sections: [
      partiesSection(terms),
      sectionWriterIn(language)(
        ['The agreement', 'El contrato'],
        [
          `The agreement is the attached PDF from ${seller}. Please read all of it before you accept.`,
          `El contrato es el documento PDF adjunto de ${seller}. Léalo completo antes de aceptarlo.`,
        ],
        yourRights('the attached PDF', 'el PDF adjunto'),
      ),
      ...sellerSignature(terms),
      renderCancellationNotice(language, business, {}, client?.state),
    ],
    acceptanceText: acceptance(language, business, true, client?.state),
  };
}

const moneyIn =
  ({ currencySymbol }: StoredTerms) =>
  (cents: number): string =>
    formatContractMoney(cents, currencySymbol || '$');

function pricePerMonth(terms: StoredTerms): Wording[] {
  const money = moneyIn(terms);
  const priceCents = askedCentsOf(terms);
  const price = money(priceCents);
  const total = money(totalCentsOf(terms));
  const payments = paymentCount(terms);
  const lastCents = totalCentsOf(terms) - priceCents * (payments - 1);
  const last = money(lastCents);
  const dueDays = terms.invoicedCents === undefined ? SEASON_DUE_DAYS : VISIT_DUE_DAYS;
  const dates = Array.from({ length: payments }, (_, month) =>
    addDays(addMonths(terms.firstBillingDate || terms.startDate, month), dueDays),
  )
    .filter((day) => day !== null)
    .map((day) => formatContractDate(day, terms.language))
    .join(', ');
  const [each, cada] =
    lastCents === priceCents
      ? [` of ${price}`, ` de ${price}`]
      : [
          `: ${payments - 1} of ${price} and the last of ${last}`,
          `: ${payments - 1} de ${price} y la última de ${last}`,
        ];
  return [
    [
      `The season price is ${total}, including applicable tax and mandatory fees, paid in ${payments === 1 ? '1 installment' : `${payments} installments`}${each}. Due dates: ${dates}.`,
      `El precio de la temporada es ${total}, incluidos los impuestos y cargos obligatorios aplicables, pagado en ${payments === 1 ? '1 cuota' : `${payments} cuotas`}${cada}. Fechas de vencimiento: ${dates}.`,
    ],
    [
      'We charge no late fee or interest under this agreement. Automatic payment needs a separate authorization.',
      'No cobramos cargos por mora ni intereses conforme a este contrato. El pago automático requiere una autorización aparte.',
    ],
    [
      'The monthly price stays the same when a visit moves because of weather.',
      'El precio mensual no cambia cuando una visita cambia de fecha por el clima.',
    ],
  ];
}

function pricePerVisit(terms: StoredTerms): Wording[] {
  const price = moneyIn(terms)(askedCentsOf(terms));
  return [
    [`You pay ${price} for each visit we complete.`, `Usted paga ${price} por cada visita que hagamos.`],
    [
      `The visit price includes applicable tax and mandatory fees. Each invoice is due ${VISIT_DUE_DAYS} calendar days after the visit. We charge no late fee or interest. Automatic payment needs a separate authorization.`,
      `El precio por visita incluye los impuestos y cargos obligatorios aplicables. Cada factura vence ${VISIT_DUE_DAYS} días naturales después de la visita. No cobramos cargos por mora ni intereses. El pago automático requiere una autorización aparte.`,
    ],
    ['You do not pay for a visit we do not do.', 'No paga por una visita que no hagamos.'],
  ];
}

import { addBusinessDays } from './businessDays.ts';
import type { DayText } from './days.ts';
import { stateInCapitals } from './serviceState.ts';

/** What a state asks of a contract that is signed at the buyer's home. */
export interface StateContractRule {
  /** Business days in which the buyer can cancel. */
  coolingDays: 3 | 5;
  /** Null where refunds are due within ten business days. */
  refundCalendarDays: 10 | null;
  sellerSignatureRequired: boolean;
  /** The state's own paragraph in the notice of cancellation; empty where it has none. */
  noteEn: string;
  noteEs: string;
}

const DEFAULT_STATE_CONTRACT_RULE: StateContractRule = {
  coolingDays: 3,
  refundCalendarDays: null,
  sellerSignatureRequired: false,
  noteEn: '',
  noteEs: '',
};

const STATE_CONTRACT_RULES = new Map<string, StateContractRule>([
  [
    'CA',
    {
      coolingDays: 5,
      refundCalendarDays: 10,
      sellerSignatureRequired: false,
      noteEn:
        'California: Buyers aged 65 or older have five business days to cancel. This agreement gives every California buyer five business days. Refunds are due within 10 calendar days.',
      noteEs:
        'California: Los compradores de 65 años o más tienen cinco días hábiles para cancelar. Este contrato da cinco días hábiles a todo comprador de California. Los reembolsos deben hacerse dentro de 10 días naturales.',
    },
  ],
  [
    'FL',
    {
      coolingDays: 3,
      refundCalendarDays: 10,
      sellerSignatureRequired: false,
      noteEn:
        "BUYER'S RIGHT TO CANCEL: This is a home solicitation sale, and if you do not want the goods or services, you may cancel this agreement by providing written notice to the seller in person, by telegram, or by mail. This notice must indicate that you do not want the goods or services and must be delivered or postmarked before midnight of the third business day after you sign this agreement. If you cancel this agreement, the seller may not keep all or part of any cash down payment. Refunds are due within 10 calendar days after cancellation.",
      noteEs:
        'DERECHO DEL COMPRADOR A CANCELAR: Esta es una venta a domicilio y, si usted no desea los bienes o servicios, puede cancelar este contrato avisando por escrito al vendedor en persona, por telegrama o por correo. El aviso debe indicar que usted no desea los bienes o servicios y debe entregarse o llevar matasellos de antes de la medianoche del tercer día hábil después de que usted firme este contrato. Si usted cancela este contrato, el vendedor no puede quedarse con todo ni con parte de ningún anticipo en efectivo. Los reembolsos deben hacerse dentro de los 10 días naturales siguientes a la cancelación.',
    },
  ],
  [
    'OH',
    {
      coolingDays: 3,
      refundCalendarDays: null,
      sellerSignatureRequired: true,
      noteEn:
        "Ohio: The seller must sign the customer's copy. For a covered door-to-door sale, new work must not begin during the cancellation period. Work on an existing plan may continue.",
      noteEs:
        'Ohio: El vendedor debe firmar la copia del cliente. En una venta a domicilio cubierta por la ley, no debe empezar trabajo nuevo durante el plazo de cancelación. El trabajo de un plan que ya existe puede continuar.',
    },
  ],
  [
    'NY',
    {
      ...DEFAULT_STATE_CONTRACT_RULE,
      noteEn:
        'New York: Keep both attached cancellation forms: one is yours to keep, and the other may be detached and sent. The seller must explain this right to you orally at the time of the sale. Missing required documents or disclosures do not shorten the cancellation period.',
      noteEs:
        'Nueva York: Conserve los dos formularios de cancelación adjuntos: uno es para usted y el otro se puede desprender y enviar. El vendedor debe explicarle este derecho de palabra al momento de la venta. La falta de documentos o avisos obligatorios no acorta el plazo de cancelación.',
    },
  ],
  [
    'TX',
    {
      ...DEFAULT_STATE_CONTRACT_RULE,
      noteEn:
        'Texas: A buyer who cancels under the statutory cooling-off right owes nothing for services already performed. The required oral and written cancellation disclosures still apply.',
      noteEs:
        'Texas: El comprador que cancela conforme al derecho legal de arrepentimiento no debe nada por los servicios ya prestados. Los avisos de cancelación obligatorios, de palabra y por escrito, siguen siendo necesarios.',
    },
  ],
]);

export const stateContractRule = (state: unknown): StateContractRule =>
  STATE_CONTRACT_RULES.get(stateInCapitals(state)) ?? DEFAULT_STATE_CONTRACT_RULE;

/** The last day on which federal law lets the buyer cancel. */
export const coolingOffDeadline = (day: DayText): string | null => addBusinessDays(day, 3);

export const coolingOffDeadlineForState = (day: DayText, state: string | null | undefined): string | null =>
  addBusinessDays(day, stateContractRule(state).coolingDays);

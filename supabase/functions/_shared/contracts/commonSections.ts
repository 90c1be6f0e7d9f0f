import type { ContractSection } from './cancellationNotice.ts';
import { formatContractDate } from './format.ts';
import { stateInCapitals } from './serviceState.ts';
import { stateContractRule } from './stateRules.ts';
import type { StoredTerms } from './terms.ts';
import { contactLine, tidy, type Wording, wordsIn } from './text.ts';

// Sections of all agreements, whether their text is the app's or a PDF.

/** Returns a function that makes sections in this language. It leaves out empty paragraphs. */
export const sectionWriterIn = (language: string | undefined) => {
  const say = wordsIn(language);
  return (heading: Wording, ...paragraphs: (Wording | '' | false)[]): ContractSection => ({
    heading: say(...heading),
    paragraphs: paragraphs.flatMap((wording) => (wording ? say(...wording) : [])),
  });
};

export function partiesSection({ business, client, language }: StoredTerms): ContractSection {
  const [seller, buyer] = [tidy(business?.name), tidy(client?.name)];
  const place = tidy(client?.address);
  const sellerContacts = contactLine(business?.phone, business?.email);
  const buyerContacts = contactLine(client?.phone, client?.email);
  const [address, email, phone] = [business?.address, business?.email, business?.phone].map(tidy);
  return sectionWriterIn(language)(
    ['Who this agreement is between', 'Quiénes firman'],
    [
      `This agreement is between ${seller} ("we", "us") and ${buyer} ("you")${place && ` for work at ${place}`}.`,
      `Este contrato es entre ${seller} ("nosotros") y ${buyer} ("usted")${place && ` para trabajos en ${place}`}.`,
    ],
    sellerContacts && [`${seller}. Contact: ${sellerContacts}`, `${seller}. Contacto: ${sellerContacts}`],
    buyerContacts && [`${buyer}. Contact: ${buyerContacts}`, `${buyer}. Contacto: ${buyerContacts}`],
    stateInCapitals(client?.state) === 'CA' && [
      `Seller: ${seller}. Address: ${address}. Email: ${email}. Phone: ${phone}. Signing date: recorded when accepted.`,
      `Vendedor: ${seller}. Dirección: ${address}. Correo: ${email}. Teléfono: ${phone}. Fecha de firma: se registrará al aceptar.`,
    ],
  );
}

export const yourRights = (document: string, documento: string): Wording => [
  `Nothing in this agreement reduces your rights under applicable law. Where ${document} gives you a longer cancellation period or greater refund rights, those protections also apply.`,
  `Nada de este contrato reduce sus derechos conforme a la ley aplicable. Cuando ${documento} le dé un plazo de cancelación más largo o mayores derechos de reembolso, esas protecciones también se aplican.`,
];

export function sellerSignature({
  client,
  language,
  sellerSignedName,
  sellerSignedDate,
}: StoredTerms): ContractSection[] {
  if (!stateContractRule(client?.state).sellerSignatureRequired) return [];
  const seller = tidy(sellerSignedName);
  const date = sellerSignedDate
    ? formatContractDate(sellerSignedDate, language)
    : wordsIn(language)('recorded when sent', 'se registrará al enviar');
  return [
    sectionWriterIn(language)(
      ['Seller signature', 'Firma del vendedor'],
      [
        `Electronically signed by seller: ${seller}. Date: ${date}.`,
        `Firmado electrónicamente por el vendedor: ${seller}. Fecha: ${date}.`,
      ],
    ),
  ];
}

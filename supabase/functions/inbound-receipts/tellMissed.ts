import type { Server } from '../_shared/clients.ts';
import { storable } from '../_shared/storable.ts';
import { MOST_FILES, MOST_MEGABYTES } from './parts.ts';

interface MissedFiles {
  /** The id and the subject of the mail with these files. */
  id: string;
  subject: string;
  missed: string[];
}

const WORDS = {
  en: (subject: string, files: string) => ({
    subject: 'Some of your receipts were not taken',
    text: `These files of the email${titled(subject)} did not become expenses:\n\n${files}\n\nOne email can bring ${MOST_FILES} files of up to ${MOST_MEGABYTES} MB each: photos, PDFs and plain texts. Send the others in another email, or add them on the Expenses screen.`,
  }),
  es: (subject: string, files: string) => ({
    subject: 'Algunos de tus recibos no se guardaron',
    text: `Estos archivos del correo${titled(subject)} no se convirtieron en gastos:\n\n${files}\n\nUn correo puede traer ${MOST_FILES} archivos de hasta ${MOST_MEGABYTES} MB cada uno: fotos, PDF y textos sin formato. Envía los demás en otro correo o agrégalos en la pantalla Gastos.`,
  }),
};

const titled = (subject: string) => subject && ` "${subject}"`;

/** The business's owner gets an e-mail that names the files from which no expense was made. */
export async function tellMissed(
  server: Server,
  user_id: string,
  { id, subject, missed }: MissedFiles,
): Promise<void> {
  const files = missed.map((name) => `- ${name}`).join('\n');
  const facts = storable({ en: WORDS.en(subject, files), es: WORDS.es(subject, files) });
  const now = new Date();
  const notice = { user_id, kind: 'missed_files', about: id, facts, sent_at: now, mail_due_at: now };
  await server.from('notices').upsert(notice, { ignoreDuplicates: true }).throwOnError();
}

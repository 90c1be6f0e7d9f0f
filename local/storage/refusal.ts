/** What the service refuses, by the code that the client reads: status, old name of the error, message. */
const REFUSALS = {
  NoSuchBucket: ['404', 'Bucket not found', 'Bucket not found'],
  NoSuchKey: ['404', 'not_found', 'Object not found'],
  ResourceAlreadyExists: ['409', 'Duplicate', 'The resource already exists'],
  AccessDenied: ['403', 'Unauthorized', 'new row violates row-level security policy'],
  InvalidJWT: ['403', 'Unauthorized', 'Invalid token'],
  InvalidSignature: ['400', 'InvalidSignature', 'Invalid signature'],
  InvalidKey: ['400', 'InvalidKey', 'Invalid key'],
  InvalidRequest: ['400', 'InvalidRequest', 'Invalid request'],
  InvalidMimeType: ['415', 'invalid_mime_type', 'mime type not supported'],
  EntityTooLarge: ['413', 'Payload too large', 'The object exceeded the maximum allowed size'],
} as const;

export class Refusal extends Error {
  readonly code: keyof typeof REFUSALS;

  constructor(code: keyof typeof REFUSALS, message: string = REFUSALS[code][2]) {
    super(message);
    this.code = code;
  }

  /** The hosted service answers every refusal with 400, and has the real status in the body. */
  toResponse(): Response {
    const [statusCode, error] = REFUSALS[this.code];
    return Response.json({ statusCode, error, message: this.message, code: this.code }, { status: 400 });
  }
}

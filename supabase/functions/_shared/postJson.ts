/** Sends JSON to another service. Throws if it doesn't answer in time or refuses. A refusal's error has a `status`. */
export async function postJson(
  url: string,
  body: object,
  key?: string,
  signal = AbortSignal.timeout(10_000),
): Promise<Response> {
  const response = await fetch(url, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...(key && { authorization: `Bearer ${key}` }) },
    body: JSON.stringify(body),
    signal,
  });
  if (!response.ok) {
    const { status } = response;
    throw Object.assign(new Error(`${new URL(url).host} answered ${status}`), { status });
  }
  return response;
}

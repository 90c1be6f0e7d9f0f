/** Sends JSON to another company's service. Raises when that refuses it or doesn't answer in time. */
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
  if (!response.ok) throw new Error(`${new URL(url).host} answered ${response.status}`);
  return response;
}

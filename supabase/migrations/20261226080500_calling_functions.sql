/**
 * Calls an edge function once the transaction is committed, and doesn't wait for it. The function knows the
 * caller by the secret key. Does nothing until the vault holds both secrets.
 */
create function private.call_function(function_name text, body jsonb default '{}') returns void
  language sql security definer set search_path = '' as $$
  select net.http_post(
    url := address.decrypted_secret || '/functions/v1/' || function_name,
    body := body,
    headers := jsonb_build_object('Content-Type', 'application/json', 'apikey', secret.decrypted_secret),
    timeout_milliseconds := 60000)
  from vault.decrypted_secrets address, vault.decrypted_secrets secret
  where address.name = 'project_url' and secret.name = 'secret_key'
$$;
revoke execute on function private.call_function from public, anon, authenticated;

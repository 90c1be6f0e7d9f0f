-- "Coming tomorrow", texted in the evening for the businesses that have switched it on.

/**
 * Queues a text for each client with a visit tomorrow, if it is between 17:00 and 20:00 where the business is
 * and nobody has sent one. The minute job words it and sends it, or drops it. Commits after each business, so
 * that no member's text waits for another business's reminders.
 */
create procedure private.queue_visit_reminders()
  language plpgsql as $$
declare
  business uuid;
begin
  for business in
    select user_id from public.sms_senders
    where reminders_enabled and step = 'approved'
      and extract(hour from now() at time zone private.zone_of(user_id)) between 17 and 19
      and private.sms_credits_free(user_id) > 0
    order by user_id
  loop
    begin
      -- Without this lock, a member could send the same text meanwhile.
      perform private.lock_texts(business);
      insert into public.sms_messages (user_id, client_id, job_id, direction, kind, template, body, status,
          idempotency_key, visit_date, send_after)
        select distinct on (client.id) business, client.id, job.id, 'out', 'reminder', 'day_before', '', 'scheduled',
          concat_ws(':', 'day_before', job.id, job.scheduled_date), job.scheduled_date, now()
        from public.jobs job
        join public.clients client on client.id = job.client_id
        where job.user_id = business and job.scheduled_date = private.today_of(business) + 1
          and job.status = 'pending' and not job.archived and not client.archived and trim(client.phone) <> ''
          and not exists (
            select from public.sms_messages
            where client_id = client.id and template = 'day_before' and visit_date = job.scheduled_date
              and status in ('scheduled', 'queued', 'sent', 'delivered'))
        order by client.id, job.id
        on conflict (user_id, idempotency_key) do nothing;
    exception when others then
      raise warning 'The reminders of % have not been queued: %', business, sqlerrm;
    end;
    commit;
  end loop;
end $$;

select cron.schedule('queue-visit-reminders', '9 * * * *', 'call private.queue_visit_reminders()');

-- The e-mails that wait for the minute job: all of `email_queue` except invoices and reminders. The edge
-- functions that queue them have checked that the member is staff of `p_business_ids`.

/**
 * Whether a mail is so recent that the same one would be a repeat: a double tap, or a try after a lost
 * answer.
 */
create function private.is_recent_mail(sent_at timestamptz) returns boolean
  language sql stable set search_path = '' as $$
  select sent_at > now() - interval '5 minutes'
$$;

/** When a waiting mail is due. For a booking notice, the visit's `confirmation_sent_at` then gets this time. */
create function private.told_at(mail public.email_queue) returns timestamptz
  language sql immutable
  -- Without `set search_path`, the database can inline this function.
  return coalesce(mail.send_after, mail.created_at);

/**
 * The days that e-mails and texts have named for the visit. `is_known` is false while a message is on its
 * way.
 */
create function private.told_days(visit public.jobs)
  returns table (day date, asked_at timestamptz, told_at timestamptz, is_known boolean)
  language sql stable set search_path = '' as $$
  select fingerprint::date, created_at, coalesce(sent_at, private.told_at(mail)), status <> 'pending'
    from public.email_queue mail
    where job_id = visit.id and kind = 'booking' and status <> all (private.undelivered_invoice_email_statuses())
      and (status <> 'pending' or send_after is null or send_after <= now())
  union all
  select visit_date, created_at, sent_at, status <> 'queued' from public.sms_messages
    where job_id = visit.id and kind = 'reminder' and status in ('queued', 'sent', 'delivered')
$$;

/**
 * When the client was told of the visit's day, or a notice of it was due. Null if another day was named to
 * them since. The app reads it like a column.
 */
create function day_told_at(visit jobs) returns timestamptz
  language sql stable set search_path = '' as $$
  select case when day = visit.scheduled_date then told_at end
  from private.told_days(visit) order by told_at desc limit 1
$$;

/**
 * The arrival time that the client was told for the visit's present day, as "HH:MM" or in the words of a
 * text. Texts that had to wait, or only remind of the day, name no estimated time.
 *
 * For an e-mail that was requested at `notice_asked_at`, the text that the client gets along with it is
 * ignored.
 */
create function private.told_arrival(visit public.jobs, notice_asked_at timestamptz default '-infinity') returns text
  language sql stable set search_path = '' as $$
  select case when day = visit.scheduled_date then arrival end from (
    select fingerprint::date as day, details ->> 'eta' as arrival, coalesce(sent_at, private.told_at(mail)) as told_at
      from public.email_queue mail
      where job_id = visit.id and kind = 'booking' and status <> 'pending'
        and status <> all (private.undelivered_invoice_email_statuses())
    union all
    select visit_date, eta, sent_at from public.sms_messages
      where job_id = visit.id and kind = 'reminder' and status in ('sent', 'delivered')
        and created_at not between notice_asked_at - interval '5 minutes' and notice_asked_at + interval '5 minutes'
        and (visit_date <> visit.scheduled_date or eta is not null and sent_at < created_at + interval '1 hour')
  ) notice order by told_at desc limit 1
$$;

/**
 * The day on which the client expects the visit: the last day that we told them, or else the due day from
 * which the visit was moved. Null if there is neither, such as after a move of the whole series.
 *
 * The caller is writing a notice that was requested at `notice_asked_at`. If the client gets this notice both
 * as an e-mail and as a text, the one that was sent first is ignored here.
 */
create function private.known_day(visit public.jobs, notice_asked_at timestamptz default now()) returns date
  language sql stable set search_path = '' as $$
  select coalesce((
    select day from private.told_days(visit)
    where is_known and (day <> visit.scheduled_date
      or asked_at not between notice_asked_at - interval '5 minutes' and notice_asked_at + interval '5 minutes')
    order by told_at desc limit 1), nullif(visit.recurrence_anchor_date, visit.scheduled_date))
$$;

/** `private.known_day`, for the function that sends texts */
create function known_day_of(p_job_id uuid, p_notice_asked_at timestamptz) returns date
  language sql stable set search_path = '' as $$
  select private.known_day(job, p_notice_asked_at) from public.jobs job where id = p_job_id
$$;

/**
 * The facts for the booking notices of these visits. Leaves out visits that can't have a notice. A function,
 * as so many ids may not fit into a URL.
 */
create function visits_to_notify(p_business_ids uuid[], p_job_ids uuid[], p_asked_at timestamptz default now()) returns json
  language sql stable set search_path = '' as $$
  select coalesce(json_agg(json_build_object(
      'id', job.id, 'client_id', client.id, 'is_for_quote', job.quote_visit_id is not null,
      'scheduled_date', job.scheduled_date, 'known_day', private.known_day(job, p_asked_at),
      'fixed_start_time', job.fixed_start_time, 'told_arrival', private.told_arrival(job, p_asked_at),
      'service_type', job.service_type,
      'address', coalesce(nullif(trim(job.location_address), ''), property.address_text, client.address_text),
      'client_name', client.name, 'recipient', trim(client.email),
      'business', json_build_object(
        'business_name', business.business_name, 'full_name', business.full_name, 'email', business.email,
        'phone', business.phone, 'country', business.country, 'tzid', business.tzid))), '[]')
  from public.jobs job
  join public.clients client on client.id = job.client_id
  join public.profiles business on business.id = job.user_id
  left join public.client_properties property on property.id = job.property_id
  where job.id = any (p_job_ids) and job.user_id = any (p_business_ids)
    and job.status = 'pending' and not job.archived and job.scheduled_date is not null and trim(client.email) <> ''
$$;

/**
 * How many mails about visits a new business has queued beyond what it may send today. `with_letters` also
 * counts letters, which are messages about other things and are sent last.
 */
create function private.beyond_today(business uuid, with_letters boolean default false) returns bigint
  language sql stable set search_path = '' as $$
  select greatest(0, - private.left_today(business, 'newcomer_mail') + (
      select count(*) from public.email_queue mail
      where merchant_id = business and (kind in ('booking', 'visit_message') or with_letters and kind = 'letter')
        and status = 'pending' and private.told_at(mail) <= clock_timestamp()))
$$;

/**
 * Queues booking notices: [{job_id, day, recipient, subject, body, details, send_after}]. Returns the numbers
 * {queued, scheduled, waiting, recent}. `queued` includes the scheduled notices, and those that wait because
 * a new business can't send more today.
 *
 * `recent` counts repeats, which aren't queued: a notice of the same day and agreed time has just gone to the
 * same e-mail address, or already waits to be sent when this one would be.
 */
create function queue_booking_mails(p_mails json) returns json
  language plpgsql set search_path = '' as $$
declare
  mail record;
  job public.jobs;
  latest public.email_queue;
  business uuid;
  stamp timestamptz;
  queued integer := 0;
  scheduled integer := 0;
  recent integer := 0;
begin
  for mail in
    select * from json_to_recordset(p_mails)
      as m (job_id uuid, day date, recipient text, subject text, body text, details json, send_after timestamptz)
    order by job_id
  loop
    select * into job from public.jobs
      where id = mail.job_id and scheduled_date = mail.day and status = 'pending' and not archived for no key update;
    continue when not found;
    -- With `now()`, a notice whose call had to wait for the lock would look older than it is.
    stamp := clock_timestamp();
    select * into latest from public.email_queue notice
      where job_id = job.id and kind = 'booking'
        and (send_after = mail.send_after or mail.send_after is null and private.told_at(notice) <= stamp)
      order by private.told_at(notice) desc limit 1;
    if latest.fingerprint = mail.day::text and latest.recipient = mail.recipient
        and latest.status <> all (private.undelivered_invoice_email_statuses())
        -- If the agreed time has changed, the client needs a new notice. But a notice that still waits can
        -- stay: it is written anew when it is sent, with the latest time.
        and (latest.tried_at is null or job.fixed_start_time is null
          or latest.details ->> 'eta' is not distinct from mail.details ->> 'eta')
        and (latest.status = 'pending' or private.is_recent_mail(coalesce(latest.sent_at, private.told_at(latest)))) then
      recent := recent + 1;
      continue;
    end if;

    -- The new notice replaces a waiting one. If it announces a move now, it also replaces a text that would
    -- remind the client within the hour.
    update public.sms_messages set status = 'failed', error_code = 'cancelled'
      where job_id = job.id and template = 'booking_confirmation' and status = 'scheduled'
        and mail.send_after is null and (mail.details ->> 'isReschedule')::boolean
        and scheduled_for <= stamp + interval '1 hour';
    delete from public.email_queue
      where job_id = job.id and kind = 'booking' and status = 'pending' and send_after > stamp and tried_at is null;
    insert into public.email_queue
        (merchant_id, client_id, job_id, kind, fingerprint, recipient, subject, body, details, scheduled_for, send_after,
          created_at)
      values (job.user_id, job.client_id, job.id, 'booking', mail.day::text, mail.recipient, mail.subject, mail.body,
        mail.details, mail.send_after, mail.send_after, stamp);
    business := job.user_id;
    queued := queued + 1;
    if mail.send_after is null then
      update public.jobs set confirmation_sent_at = stamp, email_status = 'queued', resend_message_id = null
        where id = job.id;
    else
      update public.jobs set email_status = 'scheduled', resend_message_id = null where id = job.id;
      scheduled := scheduled + 1;
    end if;
  end loop;
  return json_build_object('queued', queued, 'scheduled', scheduled, 'recent', recent,
    'waiting', least(queued - scheduled, private.beyond_today(business)));
end $$;

/**
 * Stores in the visit whether its notice was sent, unless the visit was moved or has another notice by now.
 */
create function private.note_booking_mail(mail public.email_queue, fate text) returns void
  language sql set search_path = '' as $$
  update public.jobs set email_status = fate, resend_message_id = mail.provider_message_id
    where id = mail.job_id and confirmation_sent_at = private.told_at(mail) and email_status = 'queued'
$$;

/**
 * Removes these visits from the bell, such as when somebody has told their clients in another way.
 * `email_status` still shows the failure.
 */
create function put_lost_notices_aside(p_job_ids uuid[]) returns void
  language sql set search_path = '' as $$
  update public.jobs set confirmation_sent_at = null
    where id = any (p_job_ids) and email_status = any (private.undelivered_invoice_email_statuses())
$$;

/**
 * {day, due_at, created_at, details, visit} of a waiting booking notice; null for any other mail. `visit` is
 * as it is now. It is null if there is nothing left to tell, such as when the visit is cancelled, belongs to
 * another client now, has a newer notice, or its day went by while the notice waited.
 */
create function private.booking_of(mail_id uuid) returns json
  language sql stable set search_path = '' as $$
  select json_build_object('day', mail.fingerprint, 'due_at', private.told_at(mail), 'created_at', mail.created_at, 'details', mail.details, 'visit', (
    select public.visits_to_notify(array[mail.merchant_id], array[job.id], mail.created_at) -> 0
    from public.jobs job
    where job.id = mail.job_id and job.client_id = mail.client_id
      and not (job.scheduled_date < private.today_of(mail.merchant_id)
        and greatest(job.scheduled_date, mail.fingerprint::date)
          >= (mail.created_at at time zone private.zone_of(mail.merchant_id))::date)
      and not exists (
        select from public.email_queue
        where job_id = job.id and kind = 'booking' and status <> 'failed' and created_at > mail.created_at
          and (send_after is null or send_after <= now()))))
  from public.email_queue mail where mail.id = mail_id and mail.details is not null
$$;

/**
 * Stores the final words of a booking notice. Also notes in the visit that its client is told now, if the
 * notice was scheduled for later or the visit has moved since.
 */
create function reword_booking_mail(
  p_mail_id uuid, p_day date, p_recipient text, p_subject text, p_body text, p_details json
) returns void
  language plpgsql set search_path = '' as $$
declare
  mail public.email_queue;
begin
  update public.email_queue
    set fingerprint = p_day::text, recipient = p_recipient, subject = p_subject, body = p_body, details = p_details
    where id = p_mail_id returning * into mail;
  update public.jobs set confirmation_sent_at = private.told_at(mail), email_status = 'queued', resend_message_id = null
    where id = mail.job_id and scheduled_date = p_day
      and (confirmation_sent_at is null or mail.send_after is not null);
end $$;

/** Removes a booking notice that was never sent, so that the visit's client doesn't count as told. */
create function drop_booking_mail(p_mail_id uuid) returns void
  language sql set search_path = '' as $$
  with mail as (
    delete from public.email_queue notice where id = p_mail_id and status = 'pending'
    returning job_id, send_after, private.told_at(notice) as told_at
  )
  update public.jobs
    set confirmation_sent_at = nullif(confirmation_sent_at, mail.told_at), email_status = null
    from mail where id = mail.job_id
      and (email_status = 'queued' and confirmation_sent_at = mail.told_at
        or email_status = 'scheduled' and mail.send_after is not null)
$$;

/**
 * Queues the message for the clients who want such mails, or who have an open visit that the message is
 * about. An address that several clients share gets one mail. Within 12 hours, a client doesn't get the same
 * words again, as the member may only be trying again. The next morning, the same words can be news: it may
 * rain once more.
 * Messages that aren't about visits are called letters. All businesses share our sending address, so each may
 * send only so many letters within 24 hours. The other letters wait. Returns null if too many wait already.
 * Messages about visits have another limit: see `limitQueuedMails`.
 */
create function queue_own_words_mails(
  p_business_ids uuid[], p_client_ids uuid[], p_message text, p_is_about_visits boolean default false) returns json
  language plpgsql set search_path = '' as $$
declare
  -- The other half of a new business's mails is for its invoices and notices.
  most_a_day constant integer := least(5000, (
    select min(private.most_a_day(business)) / 2 from unnest(p_business_ids) business));
  answer json;
begin
  -- One after another, so that each call sees what the others have queued.
  perform pg_advisory_xact_lock(hashtextextended('own words ' || business, 0))
    from (select unnest(p_business_ids) as business order by 1) businesses;
  if not p_is_about_visits and exists (
      select from public.email_queue
      where merchant_id = any (p_business_ids) and kind = 'letter' and created_at > now() - interval '14 days'
        and send_after > now() + interval '10 days') then
    return null;
  end if;
  -- Also locks the existing links, so that nobody who unsubscribes at this moment still gets the mail.
  insert into public.unsubscribe_links (user_id, email)
    select distinct user_id, lower(trim(email)) from public.clients
    where id = any (p_client_ids) and user_id = any (p_business_ids) and trim(email) <> ''
    order by 1, 2
    on conflict (user_id, email) do update set email = excluded.email;

  with earlier as materialized (
    select merchant_id as user_id, lower(recipient) as address, body = p_message as is_same, kind, status, sent_at,
      coalesce(send_after, created_at) as due_at
    from public.email_queue
    where merchant_id = any (p_business_ids) and kind in ('letter', 'visit_message')
      and created_at > now() - interval '14 days'
  ),
  reader as materialized (
    select client.id, client.user_id, trim(client.email) as recipient, link.email as address,
      (link.user_id, link.email) in (
        select user_id, address from earlier
        where is_same and status <> 'unsubscribed' and status <> all (private.undelivered_invoice_email_statuses())
          and (status = 'pending' or coalesce(sent_at, due_at) > now() - interval '12 hours')) as has_had_it
    from public.clients client
    join public.unsubscribe_links link on link.user_id = client.user_id and link.email = lower(trim(client.email))
    where client.id = any (p_client_ids) and client.user_id = any (p_business_ids)
      and (link.stopped_at is null or p_is_about_visits and exists (
        select from public.jobs
        where client_id = client.id and status = 'pending' and archived is not true))
  ),
  letter as (
    select *, row_number() over (partition by user_id order by address) as place
    from (
      select distinct on (user_id, address) *, array_agg(id) over (partition by user_id, address) as client_ids
      from reader where not has_had_it order by user_id, address, id
    ) one
  ),
  before as materialized (
    select user_id, array_agg(due_at order by due_at desc) as latest from earlier
    where kind = 'letter' and status not in ('failed', 'unsubscribed') group by user_id
  ),
  queued as (
    insert into public.email_queue
        (merchant_id, client_id, other_client_ids, kind, subject, body, recipient, send_after)
      select user_id, id, nullif(array_remove(client_ids, id), '{}'),
        case when p_is_about_visits then 'visit_message' else 'letter' end, '', p_message, recipient,
        -- No more than `most_a_day` letters go within 24 hours, so each waits for those before it.
        case when not p_is_about_visits then
          nullif(greatest(now(), latest[most_a_day - (place - 1) % most_a_day] + interval '1 day')
            + (place - 1) / most_a_day * interval '1 day', now())
        end
      from letter left join before using (user_id)
      returning send_after
  ),
  waiting_before as (
    select due_at from earlier
    where is_same and status = 'pending' and due_at > now()
      and (user_id, address) in (select user_id, address from reader)
  )
  select json_build_object(
      'sent', (select count(*) from reader),
      'repeated', array(select id from reader where has_had_it),
      'leftOut', array(select unnest(p_client_ids) except select id from reader),
      'waiting', count(send_after), 'waitingBefore', (select count(*) from waiting_before),
      'goesOnAt', least(min(send_after), (select min(due_at) from waiting_before)), 'mostADay', most_a_day)
    into answer from queued;
  return answer::jsonb || jsonb_build_object('waiting', least(
    (answer ->> 'sent')::integer - json_array_length(answer -> 'repeated'),
    (answer ->> 'waiting')::integer + (
      select sum(private.beyond_today(business, not p_is_about_visits)) from unnest(p_business_ids) business)));
end $$;

/**
 * Queues the receipt for a payment through the card processor. Its text is written when it is sent. After a
 * slow bank debit, nobody is waiting for the receipt. So its `send_after` is an hour ago: mails that are this
 * late are only sent by day.
 */
create function private.queue_receipt(invoice public.invoices, has_taken_days boolean) returns void
  language sql set search_path = '' as $$
  insert into public.email_queue (merchant_id, client_id, invoice_id, kind, recipient, subject, body, send_after)
    select user_id, id, invoice.id, 'receipt', coalesce(nullif(trim(invoice_email), ''), trim(email)), 'Receipt', '',
      case when has_taken_days then now() - interval '1 hour' end
    from public.clients where id = invoice.client_id and trim(concat(invoice_email, email)) <> ''
$$;

/**
 * The mails to send now. If it isn't known whether a mail was sent, it is tried again later. Mails that are
 * more than an hour late are only sent by day. Invoices and their reminders are left out: the call that adds
 * them sends them.
 */
create function private.due_mails()
  returns table (id uuid, business_id uuid, is_own_words boolean, is_letter boolean, is_receipt boolean,
    due_at timestamptz, tried_at timestamptz)
  language sql stable set search_path = '' as $$
  with mail as materialized (
    select id, merchant_id business_id, kind in ('letter', 'visit_message') is_own_words, kind = 'letter' is_letter,
        kind = 'receipt' is_receipt, due_at, tried_at
      from public.email_queue mail, private.told_at(mail) due_at
      where status = 'pending' and kind not in ('invoice', 'invoice_reminder') and recipient is not null
        and due_at <= now() and private.is_turn(due_at, tried_at, queue => 'mail')
        -- Archived clients get neither invitations to AutoPay, nor letters that had to wait for days.
        and not ((kind = 'letter' and send_after is not null or kind = 'autopay')
          and exists (select from public.clients where id = client_id and archived))
  ),
  -- These are worked out once for each business, not for each mail.
  business as materialized (
    select business_id, private.is_day_at(business_id) as is_day, private.may_mail(business_id) as may_mail
    from (select distinct business_id from mail) waiting
  )
  select mail.* from mail
  join business using (business_id)
  where may_mail and (is_day or private.is_just_asked(due_at))
$$;

/**
 * Reserves mails for this run, one of each business. Notices come first, then receipts and letters, which can
 * be hundreds. Mails that have failed before come last: a run whose first mail fails looks like an outage.
 *
 * Each call reads the whole queue, so ask for many mails. With `p_from_mailboxes`, only mails of businesses
 * that send from their own mailbox are reserved. `p_without` are businesses to leave out.
 */
create function claim_queued_mails(p_most integer, p_from_mailboxes boolean default false, p_without uuid[] default '{}')
  returns json
  language plpgsql set search_path = '' as $$
declare
  mail record;
  businesses uuid[] := p_without;
  claimed json[] := '{}';
  ended integer := 0;
  is_over boolean;
begin
  perform pg_advisory_xact_lock(hashtext('claim_queued_mails'));
  for mail in select * from private.due_mails()
    order by tried_at is not null, is_letter, is_receipt, due_at loop
    -- After a day, the mail service no longer recognises a repeated mail, so another try could send it twice.
    -- Members' own messages aren't sent after a day either, as they may be outdated. The exception is a
    -- business that has reached its limit of e-mails, as its messages had to wait. Notices that were never
    -- tried can still go, as they are worded anew.
    is_over := mail.due_at < now() - interval '23 hours'
      and (mail.tried_at is not null or mail.is_own_words and not private.had_to_wait(mail.business_id));
    -- After an outage, one call may not have time to mark all old mails as failed.
    continue when is_over and ended = 300
      or not is_over and (mail.business_id = any (businesses) or p_from_mailboxes and not exists (
        select from public.mailbox_senders where user_id = mail.business_id and status = 'active'));
    begin
      if is_over then
        ended := ended + 1;
        perform public.record_client_mail(mail.id, null, 'failed');
        if mail.is_receipt then
          perform private.tell_lost_mail(invoice_id) from public.email_queue where id = mail.id;
        end if;
        continue;
      end if;
      update public.email_queue set tried_at = now() where id = mail.id;
      claimed := claimed || (
        select json_build_object(
          'id', mail.id, 'recipient', recipient, 'subject', subject, 'body', body,
          'was_tried', mail.tried_at is not null, 'booking', private.booking_of(mail.id),
          'receipt_of', case when mail.is_receipt then invoice_id end,
          'unsubscribe_id', (
            select id from public.unsubscribe_links
            where mail.is_own_words and user_id = mail.business_id and email = lower(recipient)),
          'client_name', (select name from public.clients where id = client_id),
          'language', (select terms ->> 'language' from public.contracts where id = contract_id),
          'business', (
            select json_build_object(
              'id', id, 'business_name', business_name, 'full_name', full_name, 'email', email, 'logo_url', logo_url,
              'country', country, 'home_address', home_address)
            from public.profiles where id = mail.business_id))
        from public.email_queue where id = mail.id);
      businesses := businesses || mail.business_id;
    exception when others then
      -- One mail must not hold up all others.
      raise warning 'Mail % is set aside: %', mail.id, sqlerrm;
    end;
    exit when cardinality(claimed) = p_most;
  end loop;
  return array_to_json(claimed);
end $$;

select cron.schedule('send-queued-mails', '* * * * *', $$
  select private.call_function('send-queued-mails') where exists (select from private.due_mails())
$$);

revoke execute on function visits_to_notify, known_day_of, queue_booking_mails, queue_own_words_mails,
  claim_queued_mails, reword_booking_mail, drop_booking_mail from public, anon, authenticated;
grant execute on function visits_to_notify, known_day_of, queue_booking_mails, queue_own_words_mails,
  claim_queued_mails, reword_booking_mail, drop_booking_mail to service_role;

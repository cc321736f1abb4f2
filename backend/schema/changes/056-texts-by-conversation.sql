-- What waits in each conversation is counted with every text that arrives.
create index if not exists sms_messages_thread_idx
  on public.sms_messages (business_id, (coalesce(customer_id::text, phone)), created_at);

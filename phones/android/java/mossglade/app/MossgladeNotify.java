package mossglade.app;

import android.Manifest;
import android.app.Activity;
import android.app.AlarmManager;
import android.app.Notification;
import android.app.NotificationChannel;
import android.app.NotificationManager;
import android.app.PendingIntent;
import android.content.BroadcastReceiver;
import android.content.Context;
import android.content.Intent;
import android.content.SharedPreferences;
import android.net.Uri;
import android.os.Build;
import android.provider.Settings;
import org.json.JSONArray;
import org.json.JSONException;
import org.json.JSONObject;
import org.libsdl.app.SDLActivity;

// Reminders that the phone shows while the game is closed. The game hands over the whole list; it is
// kept, because a phone that was off has forgotten its alarms.
public final class MossgladeNotify extends BroadcastReceiver {
    private static final int MOST = 32;
    private static final String KEPT = "reminders", ASKED = "asked", ITEM = "reminder";

    static boolean roomIsOpen;  // and needs no reminder

    public static int replaceAll(String list) {
        Context phone = SDLActivity.getContext();
        kept(phone).edit().putString(KEPT, list).apply();
        return schedule(phone, list);
    }

    public static String permission() {
        Context phone = SDLActivity.getContext();
        if (phone.getSystemService(NotificationManager.class).areNotificationsEnabled())
            return "granted";
        return Build.VERSION.SDK_INT < 33 || kept(phone).getBoolean(ASKED, false) ? "denied"
                                                                                  : "unknown";
    }

    // Older phones do not ask.
    public static boolean requestPermission() {
        Activity game = (Activity) SDLActivity.getContext();
        if (Build.VERSION.SDK_INT < 33)
            return true;
        kept(game).edit().putBoolean(ASKED, true).apply();
        game.requestPermissions(new String[] {Manifest.permission.POST_NOTIFICATIONS}, 0);
        return true;
    }

    public static void openSettings() {
        Context phone = SDLActivity.getContext();
        phone.startActivity(new Intent(Settings.ACTION_APPLICATION_DETAILS_SETTINGS,
                Uri.fromParts("package", phone.getPackageName(), null)));
    }

    public static String takeOpened() throws JSONException {
        Intent opened = ((Activity) SDLActivity.getContext()).getIntent();
        String item = opened.getStringExtra(ITEM);
        opened.removeExtra(ITEM);
        // The list of recent apps opens with the same words once more.
        if (item == null || (opened.getFlags() & Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY) != 0)
            return "";
        return new JSONObject(item).put("at", System.currentTimeMillis() / 1000).toString();
    }

    @Override
    public void onReceive(Context phone, Intent what) {
        try {
            if (Intent.ACTION_BOOT_COMPLETED.equals(what.getAction()))
                schedule(phone, kept(phone).getString(KEPT, "[]"));
            else if (!roomIsOpen)
                show(phone, what.getStringExtra(ITEM));
        } catch (JSONException damaged) {
            kept(phone).edit().remove(KEPT).apply();
        }
    }

    private static void show(Context phone, String item) throws JSONException {
        JSONObject words = new JSONObject(item);
        NotificationManager shelf = phone.getSystemService(NotificationManager.class);
        shelf.createNotificationChannel(new NotificationChannel(
                ITEM, phone.getString(R.string.reminders), NotificationManager.IMPORTANCE_DEFAULT));
        Intent open = new Intent(phone, MainActivity.class).putExtra(ITEM, item);
        shelf.notify(words.getString("id"), 0,
                new Notification.Builder(phone, ITEM)
                        .setSmallIcon(R.drawable.reminder)
                        .setContentTitle(words.getString("title"))
                        .setContentText(words.getString("body"))
                        .setAutoCancel(true)
                        .setContentIntent(PendingIntent.getActivity(phone,
                                words.getString("id").hashCode(), open,
                                PendingIntent.FLAG_UPDATE_CURRENT | PendingIntent.FLAG_IMMUTABLE))
                        .build());
    }

    // In place of all earlier ones. What is due already is not shown late.
    private static int schedule(Context phone, String list) {
        AlarmManager alarms = phone.getSystemService(AlarmManager.class);
        int set = 0;
        try {
            JSONArray items = new JSONArray(list);
            for (int i = 0; i < MOST; ++i) {
                JSONObject item = items.optJSONObject(i);
                Intent show = new Intent(phone, MossgladeNotify.class);
                if (item != null)
                    show.putExtra(ITEM, item.toString());
                PendingIntent alarm = PendingIntent.getBroadcast(phone, i, show,
                        PendingIntent.FLAG_UPDATE_CURRENT | PendingIntent.FLAG_IMMUTABLE);
                alarms.cancel(alarm);
                if (item == null || item.getLong("at") * 1000 < System.currentTimeMillis())
                    continue;
                alarms.set(AlarmManager.RTC_WAKEUP, item.getLong("at") * 1000, alarm);
                ++set;
            }
        } catch (JSONException damaged) {
            return set;
        }
        return set;
    }

    private static SharedPreferences kept(Context phone) {
        return phone.getSharedPreferences("reminders", Context.MODE_PRIVATE);
    }
}

package mossglade.app;

import android.content.BroadcastReceiver;
import android.content.Context;
import android.content.Intent;
import android.content.IntentFilter;
import android.content.pm.ActivityInfo;
import android.graphics.Rect;
import android.media.AudioManager;
import android.os.Bundle;
import android.view.Gravity;
import android.view.MotionEvent;
import android.view.View;
import android.view.ViewGroup;
import android.view.WindowManager;
import android.widget.TextView;
import org.libsdl.app.SDLActivity;

// Starts the game in a window that fills the screen, and tells it what only an activity hears.
public final class MainActivity extends SDLActivity
        implements AudioManager.OnAudioFocusChangeListener {
    private static final int WHOLE_SCREEN = View.SYSTEM_UI_FLAG_IMMERSIVE_STICKY
            | View.SYSTEM_UI_FLAG_FULLSCREEN | View.SYSTEM_UI_FLAG_HIDE_NAVIGATION
            | View.SYSTEM_UI_FLAG_LAYOUT_STABLE | View.SYSTEM_UI_FLAG_LAYOUT_FULLSCREEN
            | View.SYSTEM_UI_FLAG_LAYOUT_HIDE_NAVIGATION;

    private final BroadcastReceiver unplugged = new BroadcastReceiver() {
        @Override
        public void onReceive(Context context, Intent intent) {
            rest(true);
        }
    };
    private static final int WORDS_AFTER_MS = 900;

    private AudioManager sounds;
    private TextView start;  // covers the black surface until the game has drawn
    private boolean restsUntilTouched;

    private static native void hush(boolean on);

    // The game asks for it while the player writes.
    public int keyboardHeight() {
        View window = getWindow().getDecorView();
        Rect free = new Rect();
        window.getWindowVisibleDisplayFrame(free);
        int[] place = new int[2];  // the window may be the lower half of the screen
        window.getLocationOnScreen(place);
        return Math.max(0, place[1] + window.getHeight() - free.bottom);
    }

    // SDL has the screen turn with the phone, also where the player has locked that.
    @Override
    public void setRequestedOrientation(int wanted) {
        super.setRequestedOrientation(wanted == ActivityInfo.SCREEN_ORIENTATION_FULL_SENSOR
                        ? ActivityInfo.SCREEN_ORIENTATION_FULL_USER
                        : wanted);
    }

    // The game has drawn its first picture, which begins as the cover looks.
    public int pictureShown() {
        runOnUiThread(() -> {
            if (start != null)
                ((ViewGroup) start.getParent()).removeView(start);
            start = null;
        });
        return 0;
    }

    // The first start lays out the app's files, which can take some seconds: then words appear.
    private void coverSurface() {
        start = new TextView(this);
        start.setBackgroundResource(R.drawable.start);
        start.setText(R.string.getting_ready);
        start.setGravity(Gravity.CENTER);
        start.setPadding(0, Math.round(190 * getResources().getDisplayMetrics().density), 0, 0);
        start.setTextColor(0);
        addContentView(start, new ViewGroup.LayoutParams(
                ViewGroup.LayoutParams.MATCH_PARENT, ViewGroup.LayoutParams.MATCH_PARENT));
        final TextView words = start;
        words.postDelayed(() -> words.setTextColor(getColor(R.color.ink)), WORDS_AFTER_MS);
    }

    @Override
    protected void onCreate(Bundle state) {
        super.onCreate(state);
        coverSurface();
        getWindow().getAttributes().layoutInDisplayCutoutMode =
                WindowManager.LayoutParams.LAYOUT_IN_DISPLAY_CUTOUT_MODE_SHORT_EDGES;
        sounds = (AudioManager) getSystemService(AUDIO_SERVICE);
        setVolumeControlStream(AudioManager.STREAM_MUSIC);
    }

    // The room is heard from start to stop, also behind a question or a sheet of the system.
    @Override
    protected void onStart() {
        // The player's own music plays on; then the room only joins in. Asked before SDL lets the
        // room itself be heard again.
        if (!sounds.isMusicActive())
            sounds.requestAudioFocus(
                    this, AudioManager.STREAM_MUSIC, AudioManager.AUDIOFOCUS_GAIN);
        super.onStart();
        MossgladeNotify.roomIsOpen = true;
        registerReceiver(unplugged, new IntentFilter(AudioManager.ACTION_AUDIO_BECOMING_NOISY));
    }

    @Override
    protected void onResume() {
        super.onResume();
        wake();
    }

    @Override
    protected void onNewIntent(Intent intent) {
        super.onNewIntent(intent);
        setIntent(intent);  // a reminder may have opened the room
    }

    @Override
    protected void onActivityResult(int asked, int result, Intent answer) {
        super.onActivityResult(asked, result, answer);
        if (asked == MossgladePhotos.ASKED)
            MossgladePhotos.chosen(
                    getApplicationContext(), result == RESULT_OK ? answer.getData() : null);
    }

    @Override
    protected void onStop() {
        MossgladeNotify.roomIsOpen = false;
        unregisterReceiver(unplugged);
        sounds.abandonAudioFocus(this);
        super.onStop();
    }

    @Override
    public void onWindowFocusChanged(boolean focused) {
        super.onWindowFocusChanged(focused);
        if (focused)
            getWindow().getDecorView().setSystemUiVisibility(WHOLE_SCREEN);
    }

    @Override
    public void onAudioFocusChange(int change) {
        if (change == AudioManager.AUDIOFOCUS_GAIN)
            wake();
        else if (change != AudioManager.AUDIOFOCUS_LOSS_TRANSIENT_CAN_DUCK)
            rest(change == AudioManager.AUDIOFOCUS_LOSS);
    }

    // Whoever turns to the room again wants to hear it.
    @Override
    public boolean dispatchTouchEvent(MotionEvent touch) {
        if (restsUntilTouched)
            wake();
        return super.dispatchTouchEvent(touch);
    }

    private void rest(boolean untilTouched) {
        restsUntilTouched = untilTouched;
        hush(true);
    }

    private void wake() {
        restsUntilTouched = sounds.getMode() != AudioManager.MODE_NORMAL;  // a call lasts
        hush(restsUntilTouched);
    }
}
